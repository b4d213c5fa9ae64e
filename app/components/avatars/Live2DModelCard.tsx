import type { ReactNode } from 'react';
import { t } from '../../i18n/translation.ts';
import type { Live2DModel } from '../../services/avatars/Live2DModel.ts';
import { Card } from '../layout/Card.tsx';
import { AppIcon } from '../pictures/AppIcon.tsx';

/** Shown if a Live2D model can't be drawn. */
export const MODEL_ICON = 'apps/live2d/modelicon.webp';

interface Props {
  model: Live2DModel;
  /** Buttons at the right. */
  end?: ReactNode;
  onPress?: () => void;
}

export function Live2DModelCard({ model, end, onPress }: Props) {
  return (
    <Card
      lead={<AppIcon source={MODEL_ICON} size={54} />}
      title={t(model.name)}
      detail={`${t('Animations: 0')}\n${t('Expressions: ')}${model.expressions.length}`}
      end={end}
      onPress={onPress}
    />
  );
}
