import { expect, test } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { AGENTS_PATH } from '../../../config/folders.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { loadAllAgentsData } from '../../agents/agentFiles.ts';
import { ReferenceService } from '../../references/ReferenceService.ts';
import { type CharacterStatistics, readStatistics } from './readStatistics.ts';

test('agents and documents that were deleted are not counted', async () => {
  await phone.files.makeFolder(AGENTS_PATH);
  const [agent] = await loadAllAgentsData();
  const [kept = 0, deleted = 0] = await Promise.all(
    ['a', 'b'].map((text) => ReferenceService.addDocumentFromText(text, text)),
  );
  await ReferenceService.deleteReference(deleted);
  let shown: Partial<CharacterStatistics> = {};
  const character = { ...VEYRA, agentIds: ['', agent?.id ?? '', 'deleted'], referenceDocIds: [kept, deleted] };
  await readStatistics(character, (part) => {
    shown = { ...shown, ...part };
  });
  expect(shown).toMatchObject({ agents: 1, documents: 1, chats: 0 });
});
