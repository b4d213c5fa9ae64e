import { type CloudMessage, imagesOf, textOf } from './cloudMessages.ts';

/** How servers report that a request is too long for the model. */
const TOO_LONG = [
  /context[ _-](length|size|window|limit)|context the overflows/i,
  /maximum prompt length|prompt (is )?too long|too many tokens|reduce the length/i,
  /tokens?\b.{0,40} exceeds the (maximum|limit)|`max_new_tokens` must be/i,
  /(request|entity|payload)[ _]too[ _]large/i,
];
/** A picture counts like a text of this length. */
const IMAGE_SIZE = 4000;
/** The rest stays free, so that the next messages fit too. */
const FILLED_SHARE = 3 / 4;

/**
 * What share of a refused request fits into the model's context, as most servers report both sizes. 1 when they don't;
 * undefined when the request was refused for another reason.
 */
export function shareThatFits(refusal: string): number | undefined {
  if (!TOO_LONG.some((sign) => sign.test(refusal))) return undefined;
  const [asked, allowed] = (refusal.match(/\b\d{4,7}\b/g) ?? []).map(Number).sort((a, b) => b - a);
  return asked && allowed ? allowed / asked : 1;
}

const sizeOf = (message: CloudMessage) => textOf(message).length + imagesOf(message).length * IMAGE_SIZE + 1;

/** Removes the oldest turns, but never the system prompt and the newest question. */
export function withoutOldestTurns([system, ...turns]: CloudMessage[], share: number): CloudMessage[] {
  if (!system) return [];
  const question = turns.findLastIndex(({ role }) => role === 'user');
  let size = turns.reduce((sum, turn) => sum + sizeOf(turn), 0);
  const room = ((size + sizeOf(system)) * share - sizeOf(system)) * FILLED_SHARE;
  const start = turns.findIndex((turn, index) => {
    if (index >= question || (size <= room && turn.role === 'user')) return true;
    size -= sizeOf(turn);
    return false;
  });
  return [system, ...turns.slice(start)];
}
