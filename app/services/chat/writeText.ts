import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { DEFAULT_PERSONA, type InferenceSettings } from '../../models/User.ts';
import { removeThinkingTags } from '../utils/text.ts';
import { getChatService } from './replies/getChatService.ts';

export const CHARACTER_WRITER_SYSTEM_PROMPT =
  'You are a master roleplay scenario writer. You are particularly adept at creating unique characters with detailed descriptions and personalities.';

interface Order {
  engine: InferenceSettings;
  /** In the engine's own format. */
  prompt: string;
  onPiece: (piece: string) => void;
  /** Ends it with what there is so far. */
  signal?: AbortSignal;
}

/** One text by the user's chat model, which is released afterwards. */
export async function writeText({ engine, prompt, onPiece, signal }: Order): Promise<string> {
  const writer = await getChatService({
    sessionId: crypto.randomUUID(),
    systemPrompt: CHARACTER_WRITER_SYSTEM_PROMPT,
    inferenceSettings: { ...engine, persona: DEFAULT_PERSONA },
    history: [],
    character: VEYRA,
    onReady: () => {},
  });
  const stop = () => void writer.stopGenerating().catch(() => {});
  signal?.addEventListener('abort', stop);
  try {
    signal?.throwIfAborted();
    writer.onInfer(onPiece);
    return removeThinkingTags(await writer.infer(prompt, null));
  } finally {
    signal?.removeEventListener('abort', stop);
    writer.dispose();
  }
}
