import { View } from 'react-native';
import { Button } from '../controls/Button.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { space } from '../theme/theme.ts';
import { Hint } from './Hint.tsx';

/** Says at the top of a start screen why a model on this device is needed, and leads to the choice of one. */
export function ModelHint({ children, onChoose }: { children: string; onChoose: () => void }) {
  const { t } = useTranslation();
  return (
    <View style={{ gap: space.m }}>
      <Hint tone="warning">{children}</Hint>
      <Button soft icon="ph:cpu" onPress={onChoose}>
        {t('Choose a model')}
      </Button>
    </View>
  );
}
