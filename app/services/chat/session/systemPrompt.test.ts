import { expect, test } from 'vitest';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import type { SamplerPreset } from '../../../models/User.ts';
import type { SessionCore } from './SessionCore.ts';
import { buildSystemPrompt } from './systemPrompt.ts';

test('a long memory leaves most of a small context to the talk', async () => {
  const prompt = 'Kind. '.repeat(100);
  const core = {
    params: { prompt, character: VEYRA, referenceIds: [] },
    state: { inferenceSettings: { type: 'local' } },
    firstMemory: { id: 1, summary: 'It was a dark night. '.repeat(200) },
    rules: {},
    helpers: { agents: { getSystemPrompt: () => 'Call tools.' } },
    set() {},
  } as unknown as SessionCore;
  const text = await buildSystemPrompt(core, { contextSize: 1024 } as SamplerPreset);
  expect(text.slice(prompt.length)).toMatch(/^\n\nVeyra remembers previously:\n\[It was .*…\]\n\nCall tools\.$/);
  expect(text.length - prompt.length).toBeLessThan(900);
});
