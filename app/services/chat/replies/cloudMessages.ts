import { phone } from '../../../../phone/ports/phone.ts';
import { getExtension } from '../../utils/paths.ts';
import type { ChatHistoryTurn, ChatServiceMessage } from '../ChatService.ts';

export interface TextPart {
  type: 'text';
  text: string;
}

export interface ImagePart {
  type: 'image_url';
  /** A data URL. */
  image_url: { url: string };
}

export interface CloudMessage {
  role: 'system' | 'user' | 'assistant';
  /** Of the parts at most one is a text, and it stands first. */
  content: string | (TextPart | ImagePart)[];
}

export function textOf({ content }: CloudMessage): string {
  if (typeof content === 'string') return content;
  return content.find((part) => part.type === 'text')?.text ?? '';
}

export function imagesOf({ content }: CloudMessage): ImagePart[] {
  return typeof content === 'string' ? [] : content.filter((part) => part.type === 'image_url');
}

/**
 * A conversation as the cloud engines send it: the system message, the greeting, then the earlier turns. Those without a
 * text stay out, for servers refuse them.
 */
export function openConversation(
  systemPrompt: string,
  history: ChatHistoryTurn[],
  greeting?: string | null,
): CloudMessage[] {
  return [
    { role: 'system', content: systemPrompt },
    ...(greeting ? [{ role: 'assistant' as const, content: greeting }] : []),
    ...history
      .filter(({ message }) => message.trim())
      .map(({ fromUser, message }): CloudMessage => ({ role: fromUser ? 'user' : 'assistant', content: message })),
  ];
}

async function imagePart(path: string): Promise<ImagePart> {
  const url = `data:image/${getExtension(path) || 'jpg'};base64,${await phone.files.readBase64(path)}`;
  return { type: 'image_url', image_url: { url } };
}

function compose(role: CloudMessage['role'], texts: string[], images: ImagePart[]): CloudMessage {
  const text = texts.filter(Boolean).join('\n\n');
  const textPart: TextPart[] = text ? [{ type: 'text', text }] : [];
  return { role, content: images.length ? [...textPart, ...images] : text };
}

const join = (first: CloudMessage, second: CloudMessage) =>
  compose(second.role, [textOf(first), textOf(second)], [...imagesOf(first), ...imagesOf(second)]);

/** Two turns of one speaker in a row, as after a failed or a deleted message, become one: some servers refuse them. */
export function takeTurns(messages: CloudMessage[]): CloudMessage[] {
  const turns: CloudMessage[] = [];
  for (const message of messages) {
    const last = turns.at(-1);
    if (last?.role === message.role) turns[turns.length - 1] = join(last, message);
    else turns.push(message);
  }
  return turns;
}

/** Joins a user message at the end of the conversation; otherwise it begins a new one. */
function addToUser(messages: CloudMessage[], text: string, images: ImagePart[] = []): void {
  const last = messages.at(-1)?.role === 'user' ? messages.splice(-1) : [];
  messages.push(...takeTurns([...last, compose('user', [text], images)]));
}

/** The conversation with a batch of new turns; a picture that can't be read fails it whole. */
export async function foldTurns(conversation: CloudMessage[], batch: ChatServiceMessage[]): Promise<CloudMessage[]> {
  const messages = [...conversation];
  for (const { role, msg, imgPath } of batch) {
    const hasText = msg.trim() !== '';
    if (role === 'user' && (hasText || imgPath)) {
      addToUser(messages, hasText ? msg : '', imgPath ? [await imagePart(imgPath)] : []);
    } else if (role === 'assistant' && hasText) {
      const lastReply = messages.findLastIndex((message) => message.role === 'assistant');
      if (lastReply >= 0) messages.length = lastReply;
      messages.push({ role: 'assistant', content: msg });
    } else if (role === 'context' && hasText) {
      addToUser(messages, `[${msg}]`);
    }
  }
  return messages;
}
