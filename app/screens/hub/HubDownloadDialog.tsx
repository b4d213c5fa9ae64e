/*
 * Reports the progress of a character download as a step out of three, with a spinner that gives
 * way to the error message on failure.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Dialog } from '../../../design/Dialog.tsx';
import { colour, space } from '../../../design/theme.ts';
import { Hint } from '../../components/layout/Hint.tsx';
import { t } from '../../i18n/translation.ts';

interface Props {
  /** Number of the current picture, from 1 to 3. */
  step: number;
  /**
   * Stays undefined while the download has not failed.
   */
  error?: string;
  /** Also cancels a running download. */
  onClose: () => void;
}

export function HubDownloadDialog({ step, error, onClose }: Props) {
  // Compared with undefined and not tested for truth, so that an empty message still counts as a
  // failure and ends the spinner.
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
