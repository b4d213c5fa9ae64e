/**
 * Lists contacts whose names may all be missing, while both arrays are required.
 */
export interface Contact {
  name?: string;
  fullName?: string;
  nickname?: string;
  firstName?: string;
  lastName?: string;
  emails: { email: string }[];
  phoneNumbers: { number: string; isPrimary: boolean }[];
}

export interface Contacts {
  list(): Promise<Contact[]>;
}
