import { type Ref, useEffect, useImperativeHandle, useState } from 'react';
import { StyleSheet } from 'react-native';
import { colour } from '../../../design/theme.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { LIVE2D_APP_DATA_PATH } from '../../config/folders.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { AvatarHandle } from '../../services/avatars/followChat.ts';
import { expressionFor, type Live2DModel } from '../../services/avatars/Live2DModel.ts';
import { Live2DService } from '../../services/avatars/Live2DService.ts';
import { tellBriefly } from '../../services/utils/alerts.ts';
import { AppImage } from '../pictures/AppImage.tsx';
import { CubismView } from './CubismView.tsx';

interface Props {
  character: Character;
  /** Name of the model. */
  name: string;
  altView: boolean;
  ref: Ref<AvatarHandle>;
}

const SIDE_OFFSET = 0.2;

export function Live2DAvatar({ character, name, altView, ref }: Props) {
  const [model, setModel] = useState<Live2DModel>();
  const [isStill, setStill] = useState(false);
  useEffect(() => {
    Live2DService.getLive2DModels()
      .then((models) => {
        const found = models.find((one) => one.name === name);
        if (found) setModel(found);
        else console.warn(`Live2D model ${name} not found.`);
      })
      .catch(console.warn);
  }, [name]);
  useImperativeHandle(ref, () => ({
    startTalking: () => model && phone.RNCubism.startLipSync(),
    stopTalking: () => model && phone.RNCubism.stopLipSync(),
    startThinking: () => {},
    updateSentiment: (label) => {
      const expression = model && expressionFor(model, label);
      if (expression) phone.RNCubism.setExpression(expression);
    },
  }));
  const stayStill = (reason: string) => {
    setStill(true);
    tellBriefly(reason);
  };
  if (isStill) return <AppImage source={character.imageName} style={styles.still} />;
  return (
    <CubismView
      modelPath={LIVE2D_APP_DATA_PATH}
      modelDirectoryName={name}
      // The chat draws the background itself.
      backgroundImagePath=""
      modelScale={model?.scale}
      modelTranslateX={(model?.x ?? 0) - (altView ? SIDE_OFFSET : 0)}
      modelTranslateY={model?.y}
      onError={({ nativeEvent }) => stayStill(nativeEvent.message)}
      style={StyleSheet.absoluteFill}
    />
  );
}

/** Fades out the edges of the picture. */
const fading = { maskImage: `radial-gradient(closest-side, ${colour.black} 76%, transparent)` } as object;

const styles = StyleSheet.create({
  still: {
    position: 'absolute',
    top: 110,
    alignSelf: 'center',
    width: '100%',
    maxWidth: 500,
    aspectRatio: 1,
    backgroundColor: 'transparent',
    ...fading,
  },
});
