/*
 * Makes a zip file with member names that a zip library would refuse, such as "../x". It packs the
 * contents under placeholders, patches the real names into the finished bytes, and returns the
 * path as the phone knows it.
 */
import { createWriteStream } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { phone } from '../../phone/ports/phone.ts';
import { device } from './testDevice.ts';

/**
 * The second name "a/b" becomes "BBB". Equal length keeps all offsets and length fields of the
 * archive valid.
 */
const placeholder = (name: string, index: number) => String.fromCharCode(65 + index).repeat(name.length);

/**
 * An archive whose members may have any name, one letter for each byte: placeholders of the same length are overwritten.
 */
export async function rawArchive(members: Record<string, string>, mode = 0o100644): Promise<string> {
  const made = new ZipFile();
  const names = Object.keys(members);
  names.forEach((name, index) => {
    made.addBuffer(Buffer.from(members[name] ?? ''), placeholder(name, index), { compress: false, mode });
  });
  made.end();
  const path = await device.context.appPaths.real('/temporary/made.zip');
  await pipeline(made.outputStream, createWriteStream(path));
  let bytes = (await phone.files.readBytes('/temporary/made.zip')) as Buffer;
  names.forEach((name, index) => {
    // Latin-1 maps each byte to one character and back without loss. The replacement is a
    // function, so that "$&" in a name stays literal.
    bytes = Buffer.from(
      bytes.toString('latin1').replaceAll(placeholder(name, index), () => name),
      'latin1',
    );
  });
  await writeFile(path, bytes);
  return '/temporary/made.zip';
}
