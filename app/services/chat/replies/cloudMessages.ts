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
  content: string | [TextPart, ...ImagePart[]];
}

export function textOf({ content }: CloudMessage): string {
  return typeof content === 'string' ? content : content[0].text;
}

function withTextBehind(message: CloudMessage, text: string): CloudMessage {
  if (typeof message.content === 'string') return { ...message, content: message.content + text };
  const [first, ...images] = message.content;
  return { ...message, content: [{ ...first, text: first.text + text }, ...images] };
}

function withImage(message: CloudMessage, url: string): CloudMessage {
  const parts: [TextPart, ...ImagePart[]] =
    typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : message.content;
  return { ...message, content: [...parts, { type: 'image_url', image_url: { url } }] };
}

/** A conversation as the cloud engines send it: the system message, the greeting, then the earlier turns. */
export function openConversation(
  systemPrompt: string,
  history: ChatHistoryTurn[],
  greeting?: string | null,
): CloudMessage[] {
  return [
    { role: 'system', content: systemPrompt },
    ...(greeting ? [{ role: 'assistant' as const, content: greeting }] : []),
    ...history.map(
      ({ fromUser, message }): CloudMessage => ({
        role: fromUser ? 'user' : 'assistant',
        content: message,
      }),
    ),
  ];
}

async function imageUrl(path: string): Promise<string> {
  return `data:image/${getExtension(path) || 'jpg'};base64,${await phone.files.readBase64(path)}`;
}

/** The text joins a user message at the end of the conversation; otherwise it begins a new one. */
function addUserText(messages: CloudMessage[], text: string): void {
  const last = messages.at(-1);
  if (last?.role === 'user') messages[messages.length - 1] = withTextBehind(last, `\n\n${text}`);
  else messages.push({ role: 'user', content: text });
}

/** The conversation with a batch of new turns; a picture that can't be read fails it whole. */
export async function foldTurns(conversation: CloudMessage[], batch: ChatServiceMessage[]): Promise<CloudMessage[]> {
  const messages = [...conversation];
  for (const { role, msg, imgPath } of batch) {
    if (!msg.trim()) continue;
    if (role === 'assistant') {
      const lastReply = messages.findLastIndex((message) => message.role === 'assistant');
      if (lastReply >= 0) messages.length = lastReply;
      messages.push({ role: 'assistant', content: msg });
    } else if (role === 'context') {
      addUserText(messages, `[${msg}]`);
    } else if (role === 'user') {
      addUserText(messages, msg);
      if (imgPath) messages.push(withImage(messages.pop() as CloudMessage, await imageUrl(imgPath)));
    }
  }
  return messages;
}
