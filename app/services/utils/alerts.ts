import type { AlertButton, PromptAnswer } from '../../../phone/ports/alerts.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { messageOf } from './errors.ts';

/**
 * Values for placeholders such as "{{name}}" in a text. Errors are translated, all other values are inserted unchanged.
 * The text itself is translated here.
 */
type Pieces = Readonly<Record<string, unknown>>;

interface Options {
  pieces?: Pieces;
  /** Whether the user can close the alert without pressing a button. */
  cancelable?: boolean;
}

interface PromptOptions {
  text?: string;
  placeholder?: string;
  buttons: AlertButton[];
}

/** Translates a text or an error's message, and inserts the values. */
function format(text: string, pieces?: Pieces): string {
  if (!pieces) return translateError(text);
  const shown = Object.entries(pieces).map(([name, piece]) => [
    name,
    piece instanceof Error ? translateError(piece) : piece,
  ]);
  return t(text, Object.fromEntries(shown));
}

/** The beginnings of common error messages of the device. */
const DEVICE_FAILURES = [
  '{{host}} was not found. Is there a connection to the internet?',
  '{{host}} does not answer as a web server',
  '{{host}} does not answer',
  '{{host}} could not be reached',
  '{{host}} broke the connection',
  "{{host}} has got it, but its answer can't be read",
  '{{host}} stopped sending',
  '{{host}} took too long',
  '{{host}} could not be read',
  '{{host}} has no such page, or does not give it',
  '{{host}} gives a file, not a page',
  'The server answered {{status}}',
  'This PDF holds more than can be read.',
  'This PDF is protected by a password.',
  'No space left',
  '{{file}} does not exist',
  'The file is too large',
  'The archive is damaged',
  'The archive is protected by a password',
  'The language model has stopped. Open the chat again to go on.',
  'The picture could not be described: the model that sees it stopped.',
  'There is not enough memory for this picture.',
  'This picture is too large to be enlarged.',
  "The vision model doesn't fit the language model.",
  'The model {{file}} is damaged. Try to install it again.',
  'LiteRT-LM models (.litertlm) need a phone with their own engine. Choose a GGUF model here.',
  'The browser refused to copy the text.',
  'Reading web pages needs Chromium, Chrome or Edge on this computer, and none was found',
];

/** "api.test:80" or "404", but no other word. */
const HOST_OR_NUMBER = /^\S*[.:\d]\S*/;

/** The translated message of an error. Messages from other sources have no translation, so they stay unchanged. */
export function translateError(error: unknown): string {
  const message = messageOf(error);
  for (const text of DEVICE_FAILURES) {
    const [before = '', name = '', after = ''] = text.split(/\{\{|\}\}/);
    const [piece = ''] = (name && HOST_OR_NUMBER.exec(message.slice(before.length))) || [];
    const said = before + piece + after;
    if (message.startsWith(said)) return t(text, { [name]: piece }) + message.slice(said.length);
  }
  return t(message);
}

const translateButton = (button: AlertButton): AlertButton => ({ ...button, text: t(button.text) });

/** Shows an alert, and doesn't wait until it is closed. */
export function tell(title: string, message?: string, pieces?: Pieces): void {
  const texts = message === undefined ? [] : [format(message, pieces)];
  phone.alerts.show(format(title, pieces), ...texts).catch(console.error);
}

export function tellError(error: unknown): void {
  tell('Error', messageOf(error));
}

/** Shows a text for a moment. */
export function tellBriefly(text: string): void {
  phone.alerts.toast(t(text)).catch(console.warn);
}

/** Shown if a settings screen can't be closed because of invalid values. */
export function tellInvalidSettings(): void {
  tell('Invalid Settings', 'Please correct all errors before leaving this screen.');
}

/** Shows an alert, and returns the index of the pressed button; -1 if it was closed without one. */
export function ask(
  title: string,
  message: string,
  buttons: AlertButton[] = [{ text: 'OK' }],
  { pieces, cancelable }: Options = {},
): Promise<number> {
  const more = cancelable === undefined ? [] : [{ cancelable }];
  return phone.alerts.show(format(title, pieces), format(message, pieces), buttons.map(translateButton), ...more);
}

/** Asks for one line of text. */
export function askForText(title: string, message: string | undefined, options: PromptOptions): Promise<PromptAnswer> {
  const { placeholder, buttons, ...rest } = options;
  return phone.alerts.prompt(t(title), message && t(message), {
    ...rest,
    placeholder: placeholder && t(placeholder),
    buttons: buttons.map(translateButton),
  });
}

/** Asks a question, and returns whether the user has pressed `confirmButton`. */
export async function isConfirmed(
  title: string,
  question: string,
  confirmButton: AlertButton,
  pieces?: Pieces,
  cancelText = 'Cancel',
): Promise<boolean> {
  return (await ask(title, question, [{ text: cancelText, style: 'cancel' }, confirmButton], { pieces })) === 1;
}

export const mayReplace = (name: string): Promise<boolean> =>
  isConfirmed('Replace {{name}}?', '', { text: 'Replace' }, { name });
