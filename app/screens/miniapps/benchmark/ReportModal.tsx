/*
 * Shows the text of a benchmark report in a panel, where it can be selected, shared or closed. It
 * holds no state: the parent supplies the text and the sharing flag, and does the work behind both
 * buttons.
 */
import { StyleSheet } from 'react-native';
import { Button } from '../../../../design/Button.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour } from '../../../../design/theme.ts';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';

interface Props {
  text: string;
  /**
   * Set by the parent while sharing is in progress; it puts the share button in its busy state and
   * leaves the close button as it is.
   */
  isSharing: boolean;
  onShare: () => void;
  onClose: () => void;
}

export function ReportModal({ text, isSharing, onShare, onClose }: Props) {
  return (
    <Panel
      title={t('Benchmark Run Report')}
      onClose={onClose}
      top={
        <Text as="small" style={styles.hint}>
          {t('(long press text below to select & copy)')}
        </Text>
      }
      actions={
        <>
          <Button share kind="quiet" onPress={onClose}>
            {t('Close')}
          </Button>
          <Button share busy={isSharing} onPress={onShare}>
            {t('Share Report')}
          </Button>
        </>
      }
    >
      <Text as="code" selectable style={styles.report}>
        {text}
      </Text>
    </Panel>
  );
}

const styles = StyleSheet.create({
  hint: { textAlign: 'center' },
  report: { color: colour.secondaryText },
});
