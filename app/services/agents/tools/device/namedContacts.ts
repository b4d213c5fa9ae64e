import type { Contact } from '../../../../../phone/ports/contacts.ts';
import type { AgentExecutionContext } from '../../../chat/context/contextSources.ts';
import { searchPhoneContacts } from '../../phoneContacts.ts';
import { recentChatText } from '../recentChatText.ts';

/** People of the address book of whom the chat has spoken just now. */
export const namedContacts = (context: AgentExecutionContext): Promise<Contact[]> =>
  searchPhoneContacts(recentChatText(context));

/** The first address that isn't empty. */
export const emailOf = ({ emails }: Contact): string | undefined => emails.find(({ email }) => email)?.email;
