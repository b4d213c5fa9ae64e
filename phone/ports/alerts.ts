export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
}

export interface PromptAnswer {
  /** Index of the pressed button; -1 when the prompt was closed without one. */
  button: number;
  text: string;
}

/** One after another, over everything. */
export interface Alerts {
  /** Gives the index of the pressed button; -1 when a cancelable alert was closed without one. */
  show(title: string, message?: string, buttons?: AlertButton[], options?: { cancelable?: boolean }): Promise<number>;
  prompt(
    title: string,
    message: string | undefined,
    options: { text?: string; placeholder?: string; keyboard?: 'default' | 'numeric'; buttons: AlertButton[] },
  ): Promise<PromptAnswer>;
  toast(text: string): Promise<void>;
}
