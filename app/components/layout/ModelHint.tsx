import { View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { Hint } from './Hint.tsx';

/** Explains why a local model is needed, with a button to select one. */
export function ModelHint({ children, onChoose }: { children: string; onChoose: () => void }) {
  return (
    <View style={{ gap: space.m }}>
      <Hint tone="warning">{children}</Hint>
      <Button soft icon="ph:cpu" onPress={onChoose}>
        {t('Choose a model')}
      </Button>
    </View>
  );
}
