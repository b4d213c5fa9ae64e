/** Listening and speaking in one chat, as its screen draws it. */
export interface VoiceState {
  /** Talk goes back and forth: listening and speaking in turns. */
  isOn: boolean;
  isPaused: boolean;
  isListening: boolean;
  /** Replies are spoken while the user types. */
  speaksResponses: boolean;
  /** A button to hold takes the place of the message field. */
  isPushToTalk: boolean;
  /** What is going on, for `t`. */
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
