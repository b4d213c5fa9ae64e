import { expect, test, vi } from 'vitest';
import type { Contact } from '../../../phone/ports/contacts.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { searchPhoneContacts } from './phoneContacts.ts';

const person = (firstName: string, more: Partial<Contact> = {}): Contact => ({
  firstName,
  emails: [],
  phoneNumbers: [],
  ...more,
});

test.each([
  ['call al about it', ['Al']],
  ['i also called', []],
  ['write to jo@mail.org or jo smith', ['Jo Mail']],
  ['jo smith said so', ['Jo Smith']],
  ['내일 민준이랑 만나', ['민준']],
  ['nobody here', []],
])('"%s" names %j', async (text, names) => {
  await phone.control.permission('contacts', true);
  await phone.control.contacts([
    person('Al', { emails: [{ email: '' }], phoneNumbers: [{ number: '', isPrimary: true }] }),
    person('Jo', { fullName: 'Jo Smith' }),
    person('Jo', { fullName: 'Jo Mail', emails: [{ email: 'Jo@mail.org' }] }),
    person('민준'),
  ]);
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const found = await searchPhoneContacts(text);
  expect(found.map((contact) => contact.fullName ?? contact.firstName)).toEqual(names);
  expect(JSON.stringify(log.mock.calls)).not.toContain('Smith');
  log.mockRestore();
});
