import { phone } from '../../../phone/ports/phone.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Destination } from './Destination.ts';

export interface FirstScreen {
  first: Destination;
  /** The chat history drawer starts open. */
  withHistory: boolean;
}

/** Onboarding until a model is chosen, then the start screen of the settings. */
export async function chooseFirstScreen(): Promise<FirstScreen> {
  if (!(await hasModel())) return { first: { screen: 'SplashScreen' }, withHistory: false };
  resumeDownloads();
  return goToStart();
}

async function hasModel(): Promise<boolean> {
  const [setUp] = await UserSettingsService.getInferenceSettings();
  return setUp?.type !== 'local' || Boolean(setUp.modelPath);
}

async function goToStart(): Promise<FirstScreen> {
  const screen = await UserSettingsService.getSetting(UserSettingKey.START_SCREEN);
  if (screen === 'characters') return { first: { screen: 'CharacterSelectionScreen' }, withHistory: false };
  if (screen === 'chat') return { first: await chatWithDefaultCharacter(), withHistory: false };
  return { first: { screen: 'WelcomeScreen', params: {} }, withHistory: screen === 'history' };
}

/** The text stands in the chat's input, not sent yet. */
export async function chatWithDefaultCharacter(defaultInput: string | null = null): Promise<Destination> {
  const { openDefaultChat } = await import('./chats.ts');
  return { screen: 'ChatScreen', params: { ...(await openDefaultChat()), defaultInput } };
}

/** Every existing download goes on; a running one takes no harm. */
export function resumeDownloads(): void {
  phone.downloads
    .list()
    .then((tasks) => Promise.all(tasks.map(({ id }) => phone.downloads.resume(id))))
    .catch((error) => console.error('The downloads could not be resumed:', error));
}
