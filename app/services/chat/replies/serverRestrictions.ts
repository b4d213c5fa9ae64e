import { type CloudMessage, imagesOf, textOf, withoutImages } from './cloudMessages.ts';

/** Something that a model doesn't take: how servers report it, and how the conversation is changed for them. */
export interface ServerRestriction {
  refusal: RegExp;
  apply(messages: CloudMessage[]): CloudMessage[];
}

export const SERVER_RESTRICTIONS: readonly ServerRestriction[] = [
  { refusal: /roles must alternate|first message must use/i, apply: letUserBegin },
  {
    refusal:
      /system (role|messages?|instructions?)\b.{0,20}\bnot (supported|enabled)|developer instruction is not enabled/i,
    apply: ([system, ...turns]) => (system ? [{ ...system, role: 'user' }, ...turns] : []),
  },
  { refusal: /at most \d+ image/i, apply: keepNewestImage },
  { refusal: /\b(images?|image_url|vision|multimodal)\b/i, apply: withoutEarlierImages },
];

/** Moves what the character said before the user's first message into the system prompt. */
function letUserBegin([system, ...turns]: CloudMessage[]): CloudMessage[] {
  if (!system) return [];
  const begin = turns.findIndex(({ role }) => role === 'user');
  const greeting = turns.slice(0, Math.max(begin, 0)).map(textOf).join('\n\n');
  if (!greeting) return [system, ...turns];
  const content = `${textOf(system)}\n\nYou have begun the conversation with these words:\n[${greeting}]`;
  return [{ ...system, content }, ...turns.slice(begin)];
}

/** Keeps a picture of the newest message: the user should learn that the model can't see it. */
function withoutEarlierImages(messages: CloudMessage[]): CloudMessage[] {
  return [...messages.slice(0, -1).map((message) => withoutImages(message, 0)), ...messages.slice(-1)];
}

function keepNewestImage(messages: CloudMessage[]): CloudMessage[] {
  const newest = messages.findLastIndex((message) => imagesOf(message).length);
  return messages.map((message, index) => withoutImages(message, index === newest ? 1 : 0));
}
