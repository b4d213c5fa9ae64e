import type { Contact } from '../../../phone/ports/contacts.ts';
import { phone } from '../../../phone/ports/phone.ts';

/** Scripts without spaces between words, or with particles attached to them: here a name may be part of a word. */
const UNSEPARATED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}\p{Script=Arabic}\p{Script=Hebrew}]/u;

/** Contacts that are named in the text, at most one for each first name. */
export async function searchPhoneContacts(text: string): Promise<Contact[]> {
  if (!(await phone.permissions.request('contacts'))) throw new Error('Contacts permission not granted');
  const contacts = await phone.contacts.list();
  console.log('all contacts', contacts.length);
  const named = (name: string | undefined) => isNamed(text.toLowerCase(), name?.trim().toLowerCase());
  return [...byFirstName(contacts).values()].flatMap((group) => best(group, named) ?? []);
}

function byFirstName(contacts: Contact[]): Map<string, Contact[]> {
  const groups = new Map<string, Contact[]>();
  for (const contact of contacts) {
    const name = contact.firstName?.toLowerCase();
    if (name) groups.set(name, [...(groups.get(name) ?? []), contact]);
  }
  return groups;
}

type Named = (name: string | undefined) => boolean;

/** Prefers contacts whose address or number is in the text, then full names, nicknames and first names. */
function best(group: Contact[], named: Named): Contact | undefined {
  const reached = group.find(
    ({ emails, phoneNumbers }) =>
      emails.some(({ email }) => named(email)) || phoneNumbers.some(({ number }) => named(number)),
  );
  return (
    reached ??
    group.find(({ fullName }) => named(fullName)) ??
    group.find(({ nickname }) => named(nickname)) ??
    group.find(({ firstName }) => named(firstName))
  );
}

/** Finds whole words only: "al" isn't in "also". */
function isNamed(text: string, name: string | undefined): boolean {
  if (!name) return false;
  const inWord = (character: string | undefined) => /[\p{L}\p{N}\p{M}]/u.test(character ?? '');
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) {
    if (UNSEPARATED.test(name)) return true;
    if (!inWord(text[at - 1]) && !inWord(text[at + name.length])) return true;
  }
  return false;
}
