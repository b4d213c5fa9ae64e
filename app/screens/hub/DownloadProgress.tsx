import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Button } from '../../components/controls/Button.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Dialog } from '../../components/overlays/Dialog.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, space } from '../../components/theme/theme.ts';

interface Props {
  /** Which of the three pictures is on its way. */
  step: number;
  error?: string;
  /** Gives a running one up. */
  onClose: () => void;
}

export function DownloadProgress({ step, error, onClose }: Props) {
  const { t } = useTranslation();
  const hasFailed = error !== undefined;
  return (
    <Dialog
      title={`${t('Downloading character assets')} ${step}/3...`}
      onClose={onClose}
      actions={
        <Button share kind="quiet" onPress={onClose}>
          {t(hasFailed ? 'Close' : 'Cancel')}
        </Button>
      }
    >
      <View style={styles.middle}>
        {hasFailed ? (
          <Hint tone="error">{`${t('Error:')} ${error}`}</Hint>
        ) : (
          <ActivityIndicator size={36} color={colour.primary} />
        )}
      </View>
    </Dialog>
  );
}

const styles = StyleSheet.create({ middle: { paddingTop: space.m } });
