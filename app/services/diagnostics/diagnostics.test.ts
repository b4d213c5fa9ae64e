import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { SUBSYSTEMS } from '../subsystems.ts';
import { testFunctions } from './functionTests.ts';
import { Report } from './Report.ts';
import { runDiagnostics } from './runDiagnostics.ts';

const same = (text: string) => text;
const textOf = (report: Report) => report.store.getState().text.replace(/\d+ms/g, 'Nms');

beforeEach(async () => {
  await makeStartFolders();
  for (const name of Object.keys(SUBSYSTEMS)) Object.assign(SUBSYSTEMS, { [name]: null });
});

test('the report tells of the phone and its storage, after the caches are clear', async () => {
  await phone.files.writeText('/caches/old', 'x'.repeat(2048));
  await phone.files.makeFolder('/documents/app-data/sd');
  await phone.files.writeText('/documents/app-data/sd/model', 'x'.repeat(1024));
  const report = new Report();
  await runDiagnostics(report, same);
  const lines = textOf(report).split('\n');
  expect(lines).toEqual(
    expect.arrayContaining(['Detected Language: en', 'Storage Usage (Total): 1 KB', '- Cache: 0 Byte']),
  );
  expect(lines.slice(-4)).toEqual(['- App Data:', '  - sd: 1 KB', '', '']);
});

test('each subsystem is tried, whatever becomes of the others', async () => {
  const dispose = vi.fn();
  const memories = {
    createInstance: async () => ({ querySimilarTopics: async () => [] }),
    createTextEmbeddings: async () => {},
    deleteAllDuplicateMemories: async () => {},
    fixCorruptedMemories: async (progress: (done: number, total: number) => void) => progress(1, 2),
  };
  const tokenise = vi.fn(async () => [1]);
  const subsystems = {
    ClassifierService: { getInstance: async () => ({ getSentiment: async () => ({ joy: 0.9 }) }) },
    BgeM3EmbeddingService: { createInstance: async () => ({ dispose }), tokenise },
    LongTermMemoryService: memories,
    AgentsService: { createInstance: () => Promise.reject(new Error('The model is gone')) },
  };
  for (const [name, service] of Object.entries(subsystems)) {
    Object.assign(SUBSYSTEMS, { [name]: async () => ({ [name]: service }) });
  }
  const report = new Report();
  await testFunctions(report, ['LongTermMemoryScreen', 'AgentsAppScreen']);
  expect(textOf(report)).toBe(`Testing classifier... OK
- sentiment... OK

Testing long term memory... OK
- initialise... Nms...OK
- tokenise... Nms...OK
- remember... Nms...OK
- query similarity... Nms...OK
- cleaning... Nms...OK
- fixing corruptions... Nms...OK

Testing agents... Error: The model is gone
- initialising agents...
- intent...
`);
  tokenise.mockRejectedValueOnce(new Error('No words'));
  const second = new Report();
  await testFunctions(second, ['LongTermMemoryScreen']);
  expect(textOf(second)).toContain(
    'Testing long term memory... Error: No words\n- initialise... Nms...OK\n- tokenise...\n',
  );
  expect(dispose).toHaveBeenCalledTimes(2);
});
