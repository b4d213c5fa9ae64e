/**
 * Measures how well and how fast characters remember, and find passages of documents. A separate program, because it needs
 * its own database.
 */
import { copyFile, mkdtemp, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { LTM_PATH } from '../../../app/config/folders.ts';
import { makeStartFolders } from '../../../app/services/startup/storageFolders.ts';
import { createDevice } from '../../../phone/device/device.ts';
import { withoutPage } from '../../../phone/device/shared/withoutPage.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import { findInDocuments } from '../documents/findInDocuments.ts';
import { findTheRight } from './findTheRight.ts';
import { recallAmongMany } from './recallAmongMany.ts';
import { recallTalks } from './recallTalks.ts';
import { sentenceEncoder } from './sentenceEncoder.ts';

/**
 * Both files get these names in the target folder, whether they are copied or generated.
 */
const MODEL = 'bge_quantized.onnx';
const TOKENIZER = 'bge-m3-tokenizer.json';

const dataFolder = await mkdtemp(join(tmpdir(), 'veyra-bench-'));
const device = await createDevice({ dataFolder, assetsFolder: resolve('app/assets'), checks: false, services: {} });
// The device's ports are spread last, so they win where both objects define the same one. This has
// to happen before the first use of phone below.
connectPhone({ ...withoutPage(), ...device.ports });
try {
  await makeStartFolders();
  await phone.files.makeFolder(LTM_PATH);
  // The encoder has to be in place before the first benchmark creates the embedding service.
  await installEncoder(await device.context.appPaths.real(LTM_PATH));
  await findTheRight();
  await recallTalks();
  await recallAmongMany(device);
  await findInDocuments();
} finally {
  // The device is closed before its data folder is deleted, also when a benchmark throws.
  await device.close();
  await rm(dataFolder, { recursive: true, force: true });
}
// Ends the process even if something still keeps it alive. After an error this line isn't reached,
// so the run doesn't report success.
process.exit(0);

/** Uses the app's own model if the command line names its folder, otherwise a small one. */
async function installEncoder(target: string): Promise<void> {
  // The first argument that is a folder decides, and later ones are ignored. An argument that is a
  // file is skipped, but a path that doesn't exist makes stat throw.
  for (const given of process.argv.slice(2)) {
    if (!(await stat(given)).isDirectory()) continue;
    for (const name of [MODEL, TOKENIZER]) await copyFile(join(given, name), join(target, name));
    console.log(`\nMemories, with the model in ${given}`);
    return;
  }
  const { model, tokenizer } = await sentenceEncoder();
  await writeFile(join(target, MODEL), model);
  await writeFile(join(target, TOKENIZER), tokenizer);
  console.log(
    `\nMemories, with a small English model. For the app's own, name a folder with ${MODEL} and ${TOKENIZER}.`,
  );
}
