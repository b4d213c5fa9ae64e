/*
 * Picks the class that drives a character's animation and creates it for the given player. The
 * name of the animation file decides first, and the character's id only when that name doesn't
 * match. Creating a controller can already set inputs, so the player must be able to take them by
 * then.
 */
import type { Character } from '../../models/characters/Character.ts';
import { DavuzRiveAnimations } from './DavuzRiveAnimations.ts';
import { EleonoraRiveAnimations } from './EleonoraRiveAnimations.ts';
import type { RiveAnimations, RiveRef } from './RiveAnimations.ts';
import { VeyraRiveAnimations } from './VeyraRiveAnimations.ts';
import { ZavazuzRiveAnimations } from './ZavazuzRiveAnimations.ts';

type Controller = new (riveRef: RiveRef, phoneWidth: number, phoneHeight: number) => RiveAnimations;

const CONTROLLERS: Partial<Record<string, Controller>> = {
  veyra: VeyraRiveAnimations,
  davuz: DavuzRiveAnimations,
  eleonora: EleonoraRiveAnimations,
};

/** The controller for a character's animation. Null for animations without known inputs. */
export function createRiveAnimations(
  { id, chatBackgroundAnimatedImage }: Pick<Character, 'id' | 'chatBackgroundAnimatedImage'>,
  player: RiveRef,
  { width, height }: { width: number; height: number },
): RiveAnimations | null {
  // Undefined without an animated background, which leads to the lookup by id like any other file
  // name.
  const isZavazuz = chatBackgroundAnimatedImage?.endsWith('zavazuz.riv');
  const Animations = isZavazuz ? ZavazuzRiveAnimations : CONTROLLERS[id];
  return Animations ? new Animations(player, width, height) : null;
}
