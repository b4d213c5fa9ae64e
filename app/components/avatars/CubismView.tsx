import { type ComponentType, Suspense, useEffect } from 'react';
import { requireNativeComponent, type ViewProps } from 'react-native';
import { phone } from '../../../phone/ports/phone.ts';
import type { CubismViewProps } from '../../../phone/ports/RNCubism.ts';

interface Props extends CubismViewProps, ViewProps {
  modelScale?: number;
  /** Offset to the right and up; 1 is half the height. */
  modelTranslateX?: number;
  modelTranslateY?: number;
}

const NativeCubismView = requireNativeComponent('CubismView') as ComponentType<CubismViewProps & ViewProps>;

/** An animated Live2D model. The device can show only one at a time, with the latest values. */
export function CubismView({ modelScale, modelTranslateX, modelTranslateY, ...figure }: Props) {
  useEffect(() => phone.RNCubism.setModelScale(modelScale || 1), [modelScale]);
  useEffect(() => phone.RNCubism.setModelTranslateX(modelTranslateX ?? 0), [modelTranslateX]);
  useEffect(() => phone.RNCubism.setModelTranslateY(modelTranslateY ?? 0), [modelTranslateY]);
  return (
    <Suspense fallback={null}>
      <NativeCubismView {...figure} />
    </Suspense>
  );
}
