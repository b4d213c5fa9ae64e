import { phone } from '../../../phone/ports/phone.ts';

/** Links come from models and strangers: nothing but these is one. */
export const isLink = (address: string) => /^(https?:\/\/|mailto:|sms:)/i.test(address);

export async function openLink(address: string): Promise<void> {
  try {
    await phone.links.open(address);
  } catch (error) {
    await phone.alerts.show('Could not open link', error instanceof Error ? error.message : address);
  }
}
