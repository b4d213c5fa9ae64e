import { phone } from '../../../../phone/ports/phone.ts';
import { messageOf } from '../../utils/errors.ts';
import { getExtension } from '../../utils/paths.ts';
import { withoutThoughts } from '../../utils/text.ts';
import type { ChatHistoryTurn, ChatServiceMessage } from '../ChatService.ts';
import { downsize } from '../context/downsize.ts';

/** How many pictures of earlier messages are sent. */
const MAXIMUM_PICTURES = 10;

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
  /** In a list, the first part may be a text; all others are pictures. */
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
 * A conversation as the cloud engines send it: the system message, the greeting, then the earlier turns. Turns
 * without text are left out, because servers refuse them.
 */
export async function openConversation(
  systemPrompt: string,
  history: ChatHistoryTurn[],
  greeting?: string | null,
): Promise<CloudMessage[]> {
  const pictures = await readPictures(history);
  return [
    { role: 'system', content: systemPrompt },
    ...(greeting ? [{ role: 'assistant' as const, content: greeting }] : []),
    ...history.flatMap(({ fromUser, message }, index) => {
      if (!fromUser) return replyTurn(message);
      const images = pictures.get(index) ?? [];
      return message.trim() || images.length ? [compose('user', [message], images)] : [];
    }),
  ];
}

/** The newest pictures that the user has sent, by the index of their turn. */
async function readPictures(history: ChatHistoryTurn[]): Promise<Map<number, ImagePart[]>> {
  const sent = [...history.entries()].filter(([, { imgPath }]) => imgPath).slice(-MAXIMUM_PICTURES);
  const read = sent.map(async ([index, { imgPath }]): Promise<[number, ImagePart[]]> => {
    try {
      const copy = await downsize(imgPath ?? '');
      return [index, [await imagePart(copy).finally(() => phone.files.delete(copy))]];
    } catch (error) {
      console.warn('An earlier picture could not be read:', messageOf(error));
      return [index, []];
    }
  });
  return new Map(await Promise.all(read));
}

/** A reply without the model's reasoning. Nothing when there is no text besides that. */
export function replyTurn(text: string): CloudMessage[] {
  const content = withoutThoughts(text);
  return content ? [{ role: 'assistant', content }] : [];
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

/** All but the newest `kept`. */
export function withoutImages(message: CloudMessage, kept: number): CloudMessage {
  const images = imagesOf(message);
  if (images.length <= kept) return message;
  return compose(message.role, [textOf(message) || '(An image)'], kept ? images.slice(-kept) : []);
}

const join = (first: CloudMessage, second: CloudMessage) =>
  compose(second.role, [textOf(first), textOf(second)], [...imagesOf(first), ...imagesOf(second)]);

/** Joins successive turns of one speaker, which some servers refuse. They remain after failed or deleted messages. */
export function mergeTurns(messages: CloudMessage[]): CloudMessage[] {
  const turns: CloudMessage[] = [];
  for (const message of messages) {
    const last = turns.at(-1);
    if (last?.role === message.role) turns[turns.length - 1] = join(last, message);
    else turns.push(message);
  }
  return turns;
}

/** Adds to the user's message at the end of the conversation, or appends a new one. */
function addToUser(messages: CloudMessage[], text: string, images: ImagePart[] = []): void {
  const last = messages.at(-1)?.role === 'user' ? messages.splice(-1) : [];
  messages.push(...mergeTurns([...last, compose('user', [text], images)]));
}

/** The conversation with a batch of new turns. Fails if a picture can't be read. */
export async function appendTurns(conversation: CloudMessage[], batch: ChatServiceMessage[]): Promise<CloudMessage[]> {
  const messages = [...conversation];
  for (const { role, msg, imgPath } of batch) {
    const hasText = msg.trim() !== '';
    if (role === 'user' && (hasText || imgPath)) {
      addToUser(messages, hasText ? msg : '', imgPath ? [await imagePart(imgPath)] : []);
    } else if (role === 'assistant' && hasText) {
      const lastReply = messages.findLastIndex((message) => message.role === 'assistant');
      if (lastReply >= 0) messages.length = lastReply;
      messages.push(...replyTurn(msg));
    } else if (role === 'context' && hasText) {
      addToUser(messages, `[${msg}]`);
    }
  }
  return messages;
}
