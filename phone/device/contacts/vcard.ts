import type { Contact } from '../../ports/contacts.ts';

interface Property {
  name: string;
  parameters: string;
  value: string;
}

/** Reads the contacts of a .vcf file of any version. */
export function readContacts(text: string): Contact[] {
  const cards: Property[][] = [];
  for (const line of unfolded(text)) {
    const property = readProperty(line);
    if (!property) continue;
    if (property.name === 'BEGIN') cards.push([]);
    else cards.at(-1)?.push(property);
  }
  return cards.map(contactOf).filter((contact) => contact.name || contact.emails.length || contact.phoneNumbers.length);
}

function contactOf(card: Property[]): Contact {
  const values = (name: string) => card.filter((property) => property.name === name && property.value.trim());
  const [lastName = '', firstName = ''] = partsOf(values('N')[0]?.value ?? '');
  const nickname = partsOf(values('NICKNAME')[0]?.value ?? '', ',')[0];
  const name = plain(values('FN')[0]?.value ?? '') || `${firstName} ${lastName}`.trim();
  const isPreferred = ({ parameters }: Property) => /\bPREF\b/i.test(parameters);
  const numbers = values('TEL');
  const primary = numbers.find(isPreferred) ?? numbers[0];
  return {
    ...(name && { name, fullName: name }),
    ...(nickname && { nickname }),
    ...(firstName && { firstName }),
    ...(lastName && { lastName }),
    emails: values('EMAIL').map(({ value }) => ({ email: plain(value) })),
    phoneNumbers: numbers.map((property) => ({
      number: plain(property.value).replace(/^tel:/i, ''),
      isPrimary: property === primary,
    })),
  };
}

/** Joins continued lines. They begin with a space, or follow a "=" in quoted-printable text. */
function unfolded(text: string): string[] {
  const lines: string[] = [];
  for (const line of text.replace(/\r\n?/g, '\n').split('\n')) {
    const last = lines.at(-1) ?? '';
    if (/^[ \t]/.test(line) && lines.length) lines[lines.length - 1] = last + line.slice(1);
    else if (/QUOTED-PRINTABLE/i.test(last) && last.endsWith('=')) lines[lines.length - 1] = last.slice(0, -1) + line;
    else lines.push(line);
  }
  return lines;
}

function readProperty(line: string): Property | undefined {
  const [, name = '', parameters = '', value = ''] =
    /^(?:[\w-]+\.)?([\w-]+)((?:;(?:"[^"]*"|[^":])*)?):(.*)$/.exec(line) ?? [];
  if (!name) return undefined;
  const isQuoted = /QUOTED-PRINTABLE/i.test(parameters);
  return { name: name.toUpperCase(), parameters, value: isQuoted ? fromQuotedPrintable(value) : value };
}

function fromQuotedPrintable(text: string): string {
  const bytes = text.replace(/=([0-9A-F]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  return Buffer.from(bytes, 'latin1').toString('utf8');
}

const partsOf = (value: string, separator = ';') =>
  value.split(new RegExp(`(?<!\\\\)${separator}`)).map((part) => plain(part));

const plain = (value: string) => value.replace(/\\(.)/g, (_, letter) => (/n/i.test(letter) ? '\n' : letter)).trim();
