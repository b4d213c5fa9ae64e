import { statSync } from 'node:fs';
import { benchEngine } from './engine.ts';
import { benchStart } from './startTime.ts';
import { benchStorage } from './storage.ts';

const modelFile = process.argv.slice(2).find((name) => statSync(name).isFile());

await benchStart();
await benchStorage();
if (modelFile) await benchEngine(modelFile);
else console.log('\nFor the engine, name a model file: npm run bench -- MODEL.gguf');
process.exit(0);
