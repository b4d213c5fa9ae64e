/*
 * Starts imports, backups and log exports, and shows how they proceed. Imports and logs report
 * through the state of `DataActions`, backups through the status of `BackupRun`. The first two
 * kinds of progress text also open a sheet over the screen; sharing logs just marks its row as
 * busy.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { ActionRow } from '../../components/controls/ActionRow.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { UninterruptibleProcessingBottomSheet } from '../../components/overlays/UninterruptibleProcessingBottomSheet.tsx';
import { t } from '../../i18n/translation.ts';
import type { BackupRun } from '../../services/backup/BackupRun.ts';
import type { DataActions } from '../../services/settings/DataActions.ts';
import { styles } from './sectionStyles.ts';

/** Backups and logs. */
export function TransferSection({ dataActions, backup }: { dataActions: DataActions; backup: BackupRun }) {
  // `restoring` is null when no import runs and otherwise holds its progress text. The row
  // compares with null rather than testing for truth, so it stays busy even if the text is empty.
  const { restoring, isSharingLogs } = useStore(dataActions.state);
  // Follows the same convention: null means that no backup is running.
  const backingUp = useStore(backup.status, (status) => status.text);
  // One sheet serves both tasks, and the import's text wins if both have one. With `restoring`
  // null and a backup text of "50%", the sheet shows "50%"; with both null it isn't mounted.
  const status = restoring || backingUp;
  return (
    <Section title={t('Backup & Restore')}>
      <Group>
        <View>
          <ActionRow
            lead="ph:download-simple"
            label={t(restoring === null ? 'Import From Backup' : 'Restoring from backup...')}
            text={t('Imports data from a backup file. This will overwrite all existing data.')}
            busy={restoring !== null}
            onPress={() => void dataActions.importData()}
          />
          {restoring ? (
            <Text as="note" style={styles.status}>
              {t(restoring)}
            </Text>
          ) : null}
        </View>
        <ActionRow
          lead="ph:archive"
          label={t(backingUp === null ? 'Backup Data' : 'Backing up...')}
          text={t(
            'Back up all your data. You can save the backup file on your phone or email it to yourself. This is useful if you want to uninstall Veyra and transfer it to a new phone.',
          )}
          busy={backingUp !== null}
          onPress={() => void backup.start()}
        />
        <ActionRow
          lead="ph:share-network"
          label={t(isSharingLogs ? 'Sharing Logs...' : 'Share Logs')}
          text={t('Share logs with the developer to investigate any issues you have.')}
          busy={isSharingLogs}
          onPress={() => void dataActions.exportLogs()}
        />
      </Group>
      {status ? <UninterruptibleProcessingBottomSheet status={status} /> : null}
    </Section>
  );
}
