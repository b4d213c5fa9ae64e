import type { Contact } from '../../../../../phone/ports/contacts.ts';
import type { AgentExecutionContext } from '../../../chat/context/contextSources.ts';
import { searchPhoneContacts } from '../../phoneContacts.ts';
import { recentChatText } from '../recentChatText.ts';

/** Contacts that are named in the last messages. */
export const namedContacts = (context: AgentExecutionContext): Promise<Contact[]> =>
  searchPhoneContacts(recentChatText(context));

/** The first one that isn't empty. */
export const emailOf = ({ emails }: Contact): string | undefined => emails.find(({ email }) => email)?.email;
