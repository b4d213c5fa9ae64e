import type { InferenceSettings, SamplerPreset } from '../../../models/User.ts';

/** A cautious estimate for all languages. */
export const BYTES_PER_TOKEN = 3;
/** Tokens. Every cloud model takes them, and so does a local model without a set limit. */
const LARGE_CONTEXT = 32_000;
/** Share of the context for the conversation, however long the system prompt is. */
const MINIMUM_SHARE = 1 / 8;
/** Share of the conversation's room that memories and documents always get. */
export const BACKGROUND_SHARE = 1 / 3;
/** Their largest share, while the conversation is short. */
const MAXIMUM_BACKGROUND_SHARE = 1 / 2;

/** In bytes. */
export const sizeOf = (text: string) => new TextEncoder().encode(text).length;

/** How many bytes of conversation fit into the context next to the system prompt. */
export function conversationRoom(
  systemText: string,
  { type }: Pick<InferenceSettings, 'type'>,
  { contextSize }: Pick<SamplerPreset, 'contextSize'>,
): number {
  const context = (type === 'local' && contextSize > 0 ? contextSize : LARGE_CONTEXT) * BYTES_PER_TOKEN;
  return Math.max(context - sizeOf(systemText), context * MINIMUM_SHARE);
}

/** How many bytes memories and documents may take. A long conversation loses some of its oldest turns for them. */
export function roomForBackground(room: number, conversation: readonly string[]): number {
  const free = room - conversation.reduce((sum, text) => sum + sizeOf(text), 0);
  return Math.max(room * BACKGROUND_SHARE, Math.min(room * MAXIMUM_BACKGROUND_SHARE, free));
}

/** Cuts the end off a text that takes more than `room` bytes. */
export function cutToFit(text: string, room: number): string {
  const bytes = new TextEncoder().encode(text);
  if (bytes.length <= room) return text;
  return `${new TextDecoder().decode(bytes.subarray(0, room)).replace(/\ufffd$/, '')}…`;
}

/** Cuts the beginning off a text that takes more than `room` bytes. */
export function keepEnd(text: string, room: number): string {
  const bytes = new TextEncoder().encode(text);
  return bytes.length <= room ? text : new TextDecoder().decode(bytes.subarray(-room));
}

/** Cuts texts that share `room` bytes. What short texts don't need goes to the long ones. */
export function cutAllToFit(texts: readonly string[], room: number): string[] {
  const sizes = texts.map(sizeOf).sort((a, b) => a - b);
  let left = room;
  let share = room;
  for (const [index, size] of sizes.entries()) {
    share = left / (sizes.length - index);
    left -= Math.min(size, share);
  }
  return texts.map((text) => cutToFit(text, share));
}
