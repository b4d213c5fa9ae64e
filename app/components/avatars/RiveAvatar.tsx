import { type Ref, useCallback, useImperativeHandle, useRef, useState } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import type { Character } from '../../models/characters/Character.ts';
import { createRiveAnimations } from '../../services/avatars/createRiveAnimations.ts';
import type { AvatarHandle } from '../../services/avatars/followChat.ts';
import type { RiveAnimations, RiveRef } from '../../services/avatars/RiveAnimations.ts';
import { RivePlayer } from './RivePlayer.web.tsx';

interface Props {
  character: Character;
  source: string;
  ref: Ref<AvatarHandle>;
}

export function RiveAvatar({ character, source, ref }: Props) {
  const { width, height } = useWindowDimensions();
  const animations = useRef<RiveAnimations>(null);
  const [fit, setFit] = useState<'cover'>('cover');
  const takeOver = useCallback(
    (player: RiveRef) => {
      const made = createRiveAnimations(character, player, Dimensions.get('window'));
      animations.current = made;
      if (made) setFit(made.getRiveFit());
      return () => {
        made?.dispose();
        animations.current = null;
      };
    },
    [character],
  );
  useImperativeHandle(ref, () => ({
    startTalking: () => animations.current?.startTalking(),
    stopTalking: () => animations.current?.stopTalking(),
    startThinking: () => animations.current?.startThinking(),
    updateSentiment: (label) => animations.current?.receiveMsgSentiment(label),
  }));
  return <RivePlayer source={source} fit={fit} onPlayer={takeOver} style={{ position: 'absolute', width, height }} />;
}
