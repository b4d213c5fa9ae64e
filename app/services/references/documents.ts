import { phone } from '../../../phone/ports/phone.ts';
import { REFERENCES_APP_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { Database } from '../database/Database.ts';
import type { ReferenceDocument } from '../database/DBReferenceService.ts';
import { parseSTLorebookJson } from './lorebook/parseSTLorebookJson.ts';
import type { WorldInfoEntry } from './lorebook/WorldInfoEntry.ts';
import { decodeText } from './reading/decodeText.ts';

export const pathOf = ({ relativePath }: Pick<ReferenceDocument, 'relativePath'>) =>
  `${REFERENCES_APP_PATH}/${relativePath}`;

export const isLorebook = (fileName: string) => fileName.toLowerCase().endsWith('.json');

export async function requireDocument(id: number): Promise<ReferenceDocument> {
  const { REFERENCES } = await Database.getInstance();
  const document = await REFERENCES.findReferenceById(id);
  if (!document) throw new Error(t('Reference Document ID {{id}} not found', { id }));
  return document;
}

/** The document's entries, if it is a lorebook. Their ids are made unique among all lorebooks. */
export async function readLorebook(id: number): Promise<WorldInfoEntry[]> {
  const { REFERENCES } = await Database.getInstance();
  const document = await REFERENCES.findReferenceById(id);
  if (!document || !isLorebook(document.relativePath)) return [];
  const entries = await parseSTLorebookJson(decodeText(await phone.files.readBytes(pathOf(document))));
  return entries.map((entry) => ({ ...entry, uid: `${id}:${entry.uid}` }));
}
