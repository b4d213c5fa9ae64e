export interface Links {
  /** http, https, mailto and sms; any other scheme fails and is named. */
  open(address: string): Promise<void>;
}
