import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Contact, Contacts } from '../ports/contacts.ts';
import { readContacts } from './contacts/vcard.ts';
import type { DeviceContext } from './context.ts';

export interface DeviceContacts extends Contacts {
  /** Overrides the contacts, for tests. */
  report(contacts: Contact[]): void;
}

/** The phone's address book is a file that the user may put into the data folder. */
export function createContacts({ config }: DeviceContext): DeviceContacts {
  let reported: Contact[] | undefined;
  return {
    async list() {
      return reported ?? readContacts(await readFile(join(config.dataFolder, 'contacts.vcf'), 'utf8').catch(noneYet));
    },
    report(contacts) {
      reported = contacts;
    },
  };
}

function noneYet(error: NodeJS.ErrnoException): string {
  if (error.code === 'ENOENT') return '';
  throw error;
}
