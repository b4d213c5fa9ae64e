import { phone } from '../../../phone/ports/phone.ts';
import { isModelChosen } from '../engines/isModelChosen.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ownValue } from '../utils/values.ts';
import type { Destination } from './Destination.ts';

export interface FirstScreen {
  first: Destination;
  /** The chat history drawer starts open. */
  withHistory: boolean;
}

const START_SCREENS: Record<string, Destination['screen']> = {
  characters: 'CharacterSelectionScreen',
  chat: 'ChatScreen',
};

/** The onboarding before a model is chosen, then the screen of the settings. */
export async function readStartScreen(): Promise<{ screen: Destination['screen']; withHistory: boolean }> {
  const [[setUp], start] = await Promise.all([
    UserSettingsService.getInferenceSettings(),
    UserSettingsService.getSetting(UserSettingKey.START_SCREEN),
  ]);
  if (!isModelChosen(setUp)) return { screen: 'SplashScreen', withHistory: false };
  return { screen: ownValue(START_SCREENS, start) ?? 'WelcomeScreen', withHistory: start === 'history' };
}

export async function chooseFirstScreen(): Promise<FirstScreen> {
  const { screen, withHistory } = await readStartScreen();
  if (screen !== 'SplashScreen') resumeDownloads();
  if (screen === 'ChatScreen') return { first: await chatWithDefaultCharacter(), withHistory };
  return { first: { screen, params: {} } as Destination, withHistory };
}

/** `defaultInput` stands in the chat's input field. */
export async function chatWithDefaultCharacter(defaultInput: string | null = null): Promise<Destination> {
  const { openDefaultChat } = await import('./startupChats.ts');
  return { screen: 'ChatScreen', params: { ...(await openDefaultChat()), defaultInput } };
}

/** Resumes all downloads. Those that run already just go on. */
export function resumeDownloads(): void {
  phone.downloads
    .list()
    .then((tasks) => Promise.all(tasks.map(({ id }) => phone.downloads.resume(id))))
    .catch((error) => console.error('The downloads could not be resumed:', error));
}
