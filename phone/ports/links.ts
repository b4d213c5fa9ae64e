/** Host names of this computer, where Veyra itself runs. */
export const OWN_HOSTS = ['localhost', '127.0.0.1', '[::1]'];

export interface Links {
  /** Supports http, https, mailto and sms. Throws for other schemes. */
  open(address: string): Promise<void>;
}
