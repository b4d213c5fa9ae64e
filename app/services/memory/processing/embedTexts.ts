import type { ResultSet } from '../../../../phone/ports/database.ts';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import {
  createTextEmbeddings,
  deleteVectors,
  type TextEmbeddings,
  type VectorLevel,
  vectorsInTurn,
} from '../vectors.ts';
import type { Pass } from './Pass.ts';
import { Reporter } from './Reporter.ts';

interface TextKind {
  title: string;
  level: VectorLevel;
  field: 'rawText' | 'summary';
  mark(id: number, text: string): Promise<ResultSet[]>;
}

export async function embedRawTexts(pass: Pass, embeddings: TextEmbeddings): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  await MEMORY.fillRawTexts();
  await embed(pass, embeddings, await MEMORY.findMemoriesWithoutRawTextEmbeddings(), {
    title: 'Creating raw text embeddings... ',
    level: 'l0',
    field: 'rawText',
    mark: (id, text) => MEMORY.markRawTextEmbedded(id, text),
  });
}

export async function embedSummaries(pass: Pass, embeddings: TextEmbeddings): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  await embed(pass, embeddings, await MEMORY.findMemoriesWithoutSummaryEmbeddings(), {
    title: 'Creating summary text embeddings... ',
    level: 'l1',
    field: 'summary',
    mark: (id, text) => MEMORY.markSummaryEmbedded(id, text),
  });
}

async function embed(
  pass: Pass,
  embeddings: TextEmbeddings,
  memories: readonly Memory[],
  { title, level, field, mark }: TextKind,
): Promise<void> {
  const reporter = new Reporter(pass.progress);
  const open = memories.filter((memory) => memory[field] && memory.rawText && memory.characterId);
  for (const [index, { id, characterId, [field]: text }] of open.entries()) {
    if (pass.budget <= 0) return;
    if (!text || !characterId) continue;
    pass.budget--;
    await reporter.report(title, index + 1, open.length);
    const embedOne = async () => {
      await createTextEmbeddings(embeddings, characterId, text, level, id);
      const [marked] = await mark(id, text);
      // It was changed or deleted meanwhile: a vector of what it said would still bring it to mind.
      if (!marked?.rowsAffected) await deleteVectors(characterId, [id], [level]);
    };
    const inTurn = () => vectorsInTurn(characterId, embedOne);
    await pass.failures.passOver(`The ${field} of memory ${id}`, inTurn, characterId);
  }
}
