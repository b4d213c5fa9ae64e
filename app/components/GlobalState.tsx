import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { phone } from '../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../config/folders.ts';
import { loadTranslations, speak } from '../i18n/translation.ts';
import { CharacterSelectionScreenLayout, UserPreferences } from '../services/settings/UserPreferences.ts';
import { UserSettingKey } from '../services/settings/UserSettingKey.ts';
import { UserSettingsService } from '../services/settings/UserSettingsService.ts';

/** Sizes of the character list, in points. */
export interface CharacterListLayout {
  layout: CharacterSelectionScreenLayout;
  cardWidth: number;
  cardHeight: number;
  gridHeight: number;
  imgWidth: number;
  imgHeight: number;
}

export interface GlobalState {
  /** A "file://" address. */
  wallpaper?: string;
  characterSelectionScreenLayoutSettings: CharacterListLayout;
  useSmallAppIcon: boolean;
  uiLanguage: string;
}

const large = { cardWidth: 160, cardHeight: 250, gridHeight: 250, imgWidth: 165, imgHeight: 220 };
const small = { cardWidth: 80, cardHeight: 125, gridHeight: 125, imgWidth: 85, imgHeight: 110 };
const { GRID, SCROLL, SMALL_GRID } = CharacterSelectionScreenLayout;

/** Any other stored layout counts as the grid. */
const layoutOf = (stored: CharacterSelectionScreenLayout): CharacterListLayout => {
  if (stored === SCROLL) return { layout: SCROLL, ...large, gridHeight: 270 };
  if (stored === SMALL_GRID) return { layout: SMALL_GRID, ...small };
  return { layout: GRID, ...large };
};

export const DEFAULT_GLOBAL_STATE: GlobalState = {
  characterSelectionScreenLayoutSettings: layoutOf(GRID),
  useSmallAppIcon: false,
  uiLanguage: 'en',
};

interface GlobalStateAccess {
  globalState: GlobalState;
  setGlobalState: (state: GlobalState) => void;
  /** Until then the defaults hold, and texts would be in English. */
  isRead: boolean;
}

const Context = createContext<GlobalStateAccess>({
  globalState: DEFAULT_GLOBAL_STATE,
  setGlobalState: () => {},
  isRead: false,
});

/** Outside the provider: the defaults, and a setter that does nothing. */
export const useGlobalState = () => useContext(Context);

/** The interface settings, as they were at the start or when their screen was left. */
export function GlobalStateProvider({ children }: { children: ReactNode }) {
  const [globalState, setGlobalState] = useState(DEFAULT_GLOBAL_STATE);
  const [isRead, setRead] = useState(false);
  useEffect(() => {
    readGlobalState()
      .then(setGlobalState, (error: Error) => void phone.alerts.show('Error', error.message))
      .finally(() => setRead(true));
  }, []);
  const access = useMemo(() => ({ globalState, setGlobalState, isRead }), [globalState, isRead]);
  return <Context.Provider value={access}>{children}</Context.Provider>;
}

/** On a screen that changes these settings: they hold as soon as it is left. Only the language waits for the next start. */
export function useNewLookOnLeaving(): void {
  const { globalState, setGlobalState } = useGlobalState();
  const { uiLanguage } = globalState;
  useEffect(
    () => () => void readGlobalState(uiLanguage).then(setGlobalState, console.error),
    [uiLanguage, setGlobalState],
  );
}

export async function readGlobalState(languageInUse?: string): Promise<GlobalState> {
  const [wallpaper, layout, useSmallAppIcon, uiLanguage] = await Promise.all([
    readWallpaper(),
    UserPreferences.getCharacterSelectionLayout(),
    UserPreferences.getSmallAppIconsSetting(),
    languageInUse ?? readLanguage(),
  ]);
  await loadTranslations(uiLanguage).catch(console.error);
  speak(uiLanguage);
  return { wallpaper, characterSelectionScreenLayoutSettings: layoutOf(layout), useSmallAppIcon, uiLanguage };
}

async function readWallpaper(): Promise<string | undefined> {
  const apps = await UserSettingsService.getEnabledApps();
  if (!apps.includes('WallpaperAppScreen')) return undefined;
  try {
    const [first] = await phone.files.list(`${APP_DATA_PATH}/wallpaper`);
    return first && `file://${first.path}`;
  } catch (error) {
    console.log('No wallpaper:', error);
    return undefined;
  }
}

async function readLanguage(): Promise<string> {
  try {
    const chosen = await UserSettingsService.getSetting(UserSettingKey.UI_LANGUAGE);
    return chosen || ((await phone.system.locales())[0]?.languageCode ?? 'en');
  } catch {
    return 'en';
  }
}
