import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { DEFAULT_PERSONA, type InferenceSettings } from '../../models/User.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { mayReplace } from '../utils/alerts.ts';
import { truncate, withoutThoughts } from '../utils/text.ts';
import type { ChatService } from './ChatService.ts';
import { getChatService } from './replies/getChatService.ts';

export const CHARACTER_WRITER_SYSTEM_PROMPT =
  'You are a master roleplay scenario writer. You are particularly adept at creating unique characters with detailed descriptions and personalities.';

interface Order {
  /** Uses `formatRequest`. */
  promptFor: (engine: InferenceSettings) => string;
  /** Gets the text so far, without the model's thoughts: "" until it has begun. */
  onText: (text: string) => void;
  /** Returns the text so far at once, also while the model is loading. */
  signal?: AbortSignal;
}

/** All texts since the app's start. */
const written = new Set<string>();

/** Asks before the user's own text is lost. */
export const mayWriteOver = async (text: string): Promise<boolean> =>
  !text.trim() || written.has(text) || mayReplace(`“${truncate(text.trim(), 40)}”`);

/**
 * Writes one text with the user's chat model, which is released afterwards. Fails when the reply is only reasoning. It reads
 * the model itself: the user may have chosen another one since the screen was opened.
 */
export async function writeText({ promptFor, onText, signal }: Order): Promise<string> {
  const [engine] = await UserSettingsService.getInferenceSettings();
  let heard = '';
  const writer = getChatService({
    sessionId: crypto.randomUUID(),
    systemPrompt: CHARACTER_WRITER_SYSTEM_PROMPT,
    inferenceSettings: { ...engine, persona: DEFAULT_PERSONA },
    history: [],
    character: VEYRA,
    onReady: () => {},
  });
  const write = async () => {
    const service = await writer;
    if (signal?.aborted) return '';
    service.onInfer((piece) => {
      if (signal?.aborted) return;
      heard += piece;
      onText(withoutThoughts(heard));
    });
    return service.infer(promptFor(engine), null);
  };
  const stopped = new Promise<string>((resolve) => {
    if (signal?.aborted) resolve('');
    signal?.addEventListener('abort', () => resolve(heard), { once: true });
  });
  try {
    const text = withoutThoughts(await Promise.race([write(), stopped]));
    if (!text && !signal?.aborted)
      throw new Error('The model has written nothing. Try again, or choose another model.');
    written.add(text);
    return text;
  } finally {
    writer.then(release).catch(() => {});
  }
}

async function release(service: ChatService): Promise<void> {
  await service.stopGenerating().catch(() => {});
  service.dispose();
}
