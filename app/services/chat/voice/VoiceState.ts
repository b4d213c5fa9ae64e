export interface VoiceState {
  /** Voice chat: listening and speaking in turns. */
  isOn: boolean;
  isPaused: boolean;
  isListening: boolean;
  /** Replies are spoken while the user types. */
  speaksResponses: boolean;
  /** The talk button replaces the message field. */
  isPushToTalk: boolean;
  /** For `t`. */
  status: string | null;
}

export const SILENT: VoiceState = {
  isOn: false,
  isPaused: false,
  isListening: false,
  speaksResponses: false,
  isPushToTalk: false,
  status: null,
};
