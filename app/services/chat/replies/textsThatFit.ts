import { t } from '../../../i18n/translation.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { cutAllToFit, sizeOf } from '../context/contextRoom.ts';

/** In the error of an engine that has no room for a text. */
const REFUSAL = /^Only (\S+) % of the text fit/;
/** The parts of a text take different numbers of tokens for their length. */
const SAFE_SHARE = 0.9;

/** What share of a text fits into the context. Throws the error again if it says something else. */
export function readRefusal(error: unknown): number {
  const percent = REFUSAL.exec(messageOf(error))?.[1];
  if (!percent) throw error;
  return Number(percent) / 100;
}

export function textTooLong(share: number): Error {
  const percent = Math.max(1, Math.floor(share * 100));
  return new Error(
    t(
      'This text is too long for the model: about {{percent}} % of it fits. Choose a larger "Context Length", or attach the text as a file.',
      { percent },
    ),
  );
}

/**
 * Cuts what was added to the user's message, such as memories and documents, when only this share of the turns fits.
 * Undefined when nothing is left to cut.
 */
export function withLessContext(batch: ChatServiceMessage[], share: number): ChatServiceMessage[] | undefined {
  const textsOf = (who: ChatServiceMessage['role']) => batch.filter(({ role }) => role === who).map(({ msg }) => msg);
  const added = textsOf('context');
  const [addedSize, saidSize] = [sizeOf(added.join('')), sizeOf(textsOf('user').join(''))];
  if (!addedSize) return undefined;
  const room = (addedSize + saidSize) * share * SAFE_SHARE - saidSize;
  const texts = room > 0 ? cutAllToFit(added, room) : added.map(() => '');
  return batch
    .map((turn) => (turn.role === 'context' ? { ...turn, msg: texts.shift() ?? '' } : turn))
    .filter(({ role, msg, grammar }) => role !== 'context' || msg || grammar);
}
