import { cutToFit } from '../../chat/context/contextRoom.ts';

/** In bytes. Names may be longer than the placeholders that they replace. */
const MARGIN = 200;

/** Joins a result and an instruction. If they are longer than `room` bytes, only the result is cut. */
export function joinWithinRoom(found: string, instruction: string, room = Number.POSITIVE_INFINITY): string {
  const left = room - new TextEncoder().encode(instruction).length - MARGIN;
  const beginning = left > 0 ? cutToFit(found, left) : '';
  return [beginning, instruction].filter(Boolean).join('\n\n').trim();
}
