import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { ClassifierType } from '../../models/sentiments.ts';
import { LongTermMemoryService } from '../memory/LongTermMemoryService.ts';
import { loadSubsystem } from '../subsystems.ts';
import { messageOf } from '../utils/errors.ts';
import type { Report } from './Report.ts';

interface Releasable {
  dispose(): void | Promise<void>;
}

/** What the tests call beside what chats do. */
interface TestedEmbeddings {
  createInstance(): Promise<Releasable>;
  tokenise(text: string): Promise<unknown>;
}
interface TestedMemories {
  createInstance(
    characterId: string,
    embeddings: Releasable,
  ): Promise<{ querySimilarTopics(text: string, level: string, count: number): Promise<unknown> }>;
  createTextEmbeddings(
    embeddings: Releasable,
    characterId: string,
    text: string,
    level: string,
    memoryId: number,
    writesToDisk: boolean,
  ): Promise<unknown>;
  deleteAllDuplicateMemories(): Promise<unknown>;
  fixCorruptedMemories(progress: (done: number, total: number) => void): Promise<unknown>;
}
interface TestedAgents {
  createInstance(
    readPage: () => Promise<string>,
  ): Promise<Releasable & { classifyIntent(text: string): Promise<unknown> }>;
}

const WHO = 'diagnostics';
const LEVEL = 'l1';

/** Each test of a subsystem that is there, one after the other; a failed one doesn't keep the others. */
export async function testFunctions(report: Report, apps: readonly MiniAppName[]): Promise<void> {
  await testClassifier(report, apps);
  if (apps.includes('LongTermMemoryScreen')) await testMemories(report);
  if (apps.includes('AgentsAppScreen')) await testAgents(report);
}

async function testClassifier(report: Report, apps: readonly MiniAppName[]): Promise<void> {
  const classifiers = await loadSubsystem('ClassifierService');
  if (!classifiers) return;
  report.add('Testing classifier...', '- sentiment...');
  await tell(report, 'Testing classifier...', async () => {
    const hasModel = apps.includes('CharacterExpressionsAppScreen');
    const type = hasModel ? ClassifierType.ROBERTA_SENTIMENT : ClassifierType.BASIC_SENTIMENT;
    const { joy } = await (await classifiers.getInstance(type)).getSentiment("I'm so happy today!");
    report.complete('- sentiment...', joy > 0 ? ' OK' : ' Failed to classify sentiment correctly.');
  });
}

async function testMemories(report: Report): Promise<void> {
  const embedding = (await loadSubsystem('BgeM3EmbeddingService')) as unknown as TestedEmbeddings | null;
  const memories = (await loadSubsystem('LongTermMemoryService')) as unknown as TestedMemories | null;
  if (!embedding || !memories) return;
  const steps = ['initialise', 'tokenise', 'remember', 'query similarity', 'cleaning', 'fixing corruptions'];
  report.add('', 'Testing long term memory...', ...steps.map((step) => `- ${step}...`));
  let embeddings: Releasable | undefined;
  const time = stopwatch(report);
  await tell(report, 'Testing long term memory...', async () => {
    const made = await embedding.createInstance();
    embeddings = made;
    const own = await memories.createInstance(WHO, made);
    time('initialise');
    await embedding.tokenise('I have a dog as well!');
    time('tokenise');
    await memories.createTextEmbeddings(made, WHO, crypto.randomUUID(), LEVEL, 1, true);
    time('remember');
    await own.querySimilarTopics('hello!', LEVEL, 5);
    time('query similarity');
    await LongTermMemoryService.deleteAllEmptyMemories();
    await memories.deleteAllDuplicateMemories();
    time('cleaning');
    const line = '- fixing corruptions...';
    await memories.fixCorruptedMemories((done, total) => report.rewrite(line, `${line} ${done}/${total}`));
    report.rewrite(line, line);
    time('fixing corruptions');
  });
  await embeddings?.dispose();
}

async function testAgents(report: Report): Promise<void> {
  const agents = (await loadSubsystem('AgentsService')) as unknown as TestedAgents | null;
  if (!agents) return;
  report.add('', 'Testing agents...', '- initialising agents...', '- intent...');
  let own: Awaited<ReturnType<TestedAgents['createInstance']>> | undefined;
  const time = stopwatch(report);
  await tell(report, 'Testing agents...', async () => {
    own = await agents.createInstance(async () => '');
    time('initialising agents');
    await own.classifyIntent("What's going on in the world today?");
    time('intent');
  });
  await own?.dispose();
}

async function tell(report: Report, pending: string, test: () => Promise<void>): Promise<void> {
  try {
    await test();
    report.complete(pending, ' OK');
  } catch (error) {
    report.complete(pending, ` Error: ${messageOf(error)}`);
  }
}

/** Completes the line of each step with the time since the one before. */
function stopwatch(report: Report): (step: string) => void {
  let last = performance.now();
  return (step) => {
    const now = performance.now();
    report.complete(`- ${step}...`, ` ${Math.round(now - last)}ms...OK`);
    last = now;
  };
}
