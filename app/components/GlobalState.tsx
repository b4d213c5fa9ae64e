import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { phone } from '../../phone/ports/phone.ts';
import { interfaceLanguage, loadTranslations, setInterfaceLanguage } from '../i18n/translation.ts';
import { findWallpaper } from '../services/settings/findWallpaper.ts';
import { CharacterSelectionScreenLayout, UserPreferences } from '../services/settings/UserPreferences.ts';
import { UserSettingKey } from '../services/settings/UserSettingKey.ts';
import { UserSettingsService } from '../services/settings/UserSettingsService.ts';
import { tellError } from '../services/utils/alerts.ts';
import { setPageLanguage } from './text/pageLanguage.web.ts';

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

/** Unknown layouts are replaced by the grid. */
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
  /** The settings and translations are loaded. */
  isLoaded: boolean;
}

const Context = createContext<GlobalStateAccess>({
  globalState: DEFAULT_GLOBAL_STATE,
  setGlobalState: () => {},
  isLoaded: false,
});

/** Without a provider it returns the defaults, and a setter that does nothing. */
export const useGlobalState = () => useContext(Context);

/** Provides the interface settings. They are loaded at the start, and when the user leaves a settings screen. */
export function GlobalStateProvider({ children }: { children: ReactNode }) {
  const [globalState, setGlobalState] = useState(DEFAULT_GLOBAL_STATE);
  const [isLoaded, setLoaded] = useState(false);
  useEffect(() => {
    readGlobalState()
      .then(setGlobalState, tellError)
      .finally(() => {
        setPageLanguage(interfaceLanguage());
        setLoaded(true);
      });
  }, []);
  const access = useMemo(() => ({ globalState, setGlobalState, isLoaded }), [globalState, isLoaded]);
  return <Context.Provider value={access}>{children}</Context.Provider>;
}

/** For screens that change these settings: applies them when the screen closes. A new language needs a restart. */
export function useReloadGlobalStateOnLeave(): void {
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
  setInterfaceLanguage(uiLanguage);
  return { wallpaper, characterSelectionScreenLayoutSettings: layoutOf(layout), useSmallAppIcon, uiLanguage };
}

async function readWallpaper(): Promise<string | undefined> {
  const apps = await UserSettingsService.getEnabledApps();
  if (!apps.includes('WallpaperAppScreen')) return undefined;
  return findWallpaper().catch((error) => {
    console.log('No wallpaper:', error);
    return undefined;
  });
}

async function readLanguage(): Promise<string> {
  try {
    const chosen = await UserSettingsService.getSetting(UserSettingKey.UI_LANGUAGE);
    return chosen || ((await phone.system.locales())[0]?.languageCode ?? 'en');
  } catch {
    return 'en';
  }
}
