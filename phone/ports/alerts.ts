export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  /** Enter presses this button. Otherwise it presses the first one. */
  autoFocus?: boolean;
}

export interface PromptAnswer {
  /** Index of the pressed button. -1 if the prompt was closed otherwise. */
  button: number;
  text: string;
}

/** Dialogs over everything else, one after the other. */
export interface Alerts {
  /** Returns the index of the pressed button. -1 if a cancelable alert was closed otherwise. */
  show(title: string, message?: string, buttons?: AlertButton[], options?: { cancelable?: boolean }): Promise<number>;
  prompt(
    title: string,
    message: string | undefined,
    options: { text?: string; placeholder?: string; keyboard?: 'default' | 'numeric'; buttons: AlertButton[] },
  ): Promise<PromptAnswer>;
  toast(text: string): Promise<void>;
}
