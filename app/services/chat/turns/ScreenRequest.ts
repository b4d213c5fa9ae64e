import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';

/** What a chat asks of the screen that shows it. */
export type ScreenRequest =
  /** Its character is gone. Other screens may lie on top of this one. */
  | { kind: 'close' }
  /** Replaces this screen, with the same chat reloaded or with another one. An edited message keeps the focus. */
  | { kind: 'replace'; screen: 'ChatScreen'; params: ChatScreenParams; keepsFocus?: boolean }
  | { kind: 'replace'; screen: 'VeyraCloudScreen' | 'InferenceSettingsScreen' }
  /** On top of this screen. */
  | { kind: 'open'; screen: 'VeyraCloudScreen' | 'InferenceSettingsScreen' }
  | { kind: 'open'; screen: 'BrowseAppsScreen'; params: { showApp: MiniAppName } }
  | { kind: 'open link'; link: string };
