import { BgeM3EmbeddingService } from '../../../app/services/memory/BgeM3EmbeddingService.ts';
import { ReferenceService } from '../../../app/services/references/ReferenceService.ts';
import { UserSettingKey } from '../../../app/services/settings/UserSettingKey.ts';
import { UserSettingsService } from '../../../app/services/settings/UserSettingsService.ts';
import { installSummariser } from '../../../tests/support/summariserModel.ts';
import { spread } from '../memories/spread.ts';
import { textOf } from '../memories/textOf.ts';

/** The long one comes first. */
const DOCUMENTS = ['handbook', 'minutes', 'house', 'boat'];
const PASSAGES = 3;
const SUMMARY_LENGTH = 200;

interface Question {
  text: string;
  /** Words of the passage that answers it. */
  answer: string;
}

/** A chat uses four documents, of which all, one or none are processed. Each question concerns one passage. */
export async function findInDocuments(): Promise<void> {
  const questions = readQuestions(await read('questions'));
  await UserSettingsService.saveSetting(UserSettingKey.REFERENCE_MAX_INJECTIONS, PASSAGES);
  await installSummariser(SUMMARY_LENGTH);
  const embeddings = await BgeM3EmbeddingService.createInstance();
  const ids: number[] = [];
  for (const name of DOCUMENTS) ids.push(await ReferenceService.addDocumentFromText(name, await read(name)));
  const rows = { 'none processed': await ask(questions, ids, embeddings) };
  await digest(ids.slice(0, 1), embeddings);
  const one = { 'only the long one': await ask(questions, ids, embeddings) };
  await digest(ids.slice(1), embeddings);
  const all = { 'all processed': await ask(questions, ids, embeddings) };
  for (const id of ids) await ReferenceService.deleteReference(id);
  await embeddings.dispose();
  console.log(`\nWhich passages of ${DOCUMENTS.length} documents answer a question`);
  console.table({ ...rows, ...one, ...all });
}

const read = (name: string) => textOf(`../documents/${name}.txt`);

/** A question stands above the words that answer it, which "=" marks. */
function readQuestions(text: string): Question[] {
  return [...text.matchAll(/^(.+)\n= (.+)$/gm)].map(([, question = '', answer = '']) => ({ text: question, answer }));
}

async function digest(ids: number[], embeddings: BgeM3EmbeddingService): Promise<void> {
  for (const id of ids) {
    await ReferenceService.processTextEmbeddings(id, embeddings);
    while (await ReferenceService.runDigestProcess(id, true, undefined, Number.POSITIVE_INFINITY));
  }
}

async function ask(questions: Question[], ids: number[], embeddings: BgeM3EmbeddingService) {
  const places: number[] = [];
  const waits: number[] = [];
  for (const { text, answer } of questions) {
    const chat = await ReferenceService.createInstance(embeddings, [...ids]);
    const began = performance.now();
    const found = await chat.getContext(text, { fill: (entry) => entry, hasInContext: () => false });
    waits.push(performance.now() - began);
    places.push(found?.findIndex(({ content }) => content.includes(answer)) ?? -1);
  }
  return {
    questions: questions.length,
    'the right one first': places.filter((place) => place === 0).length,
    [`among the first ${PASSAGES}`]: places.filter((place) => place >= 0).length,
    ...spread(waits),
  };
}
