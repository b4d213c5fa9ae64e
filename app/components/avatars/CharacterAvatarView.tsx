import type { Ref } from 'react';
import type { Character } from '../../models/characters/Character.ts';
import { chooseAvatar } from '../../services/avatars/chooseAvatar.ts';
import type { AvatarHandle } from '../../services/avatars/followChat.ts';
import { Live2DAvatar } from './Live2DAvatar.tsx';
import { RiveAvatar } from './RiveAvatar.tsx';

interface Props {
  character: Character;
  /** Moves a Live2D figure to the side. */
  altView?: boolean;
  ref: Ref<AvatarHandle>;
}

/** The animated figure behind the messages. Some characters have none. */
export function CharacterAvatarView({ character, altView = false, ref }: Props) {
  const avatar = chooseAvatar(character);
  if (avatar?.kind === 'rive') return <RiveAvatar character={character} source={avatar.source} ref={ref} />;
  if (avatar) return <Live2DAvatar key={avatar.model} {...{ character, altView, ref }} name={avatar.model} />;
  return null;
}
