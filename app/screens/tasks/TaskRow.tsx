/*
 * Draws the rows for single tasks in their three states. A failed task has a whole record to show,
 * so it gets a layout of its own with note, time and retry button. Pending and completed tasks are
 * known by id alone and share Row, which takes the state text and an optional control at its end.
 * All actions come in as callbacks.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { TaskRecord } from '../../services/tasks/TaskRecord.ts';
import { formatTimeMs } from '../../services/utils/dates.ts';
import { ExecuteButton } from './BucketRow.tsx';

/** A press shows the error. */
export function FailedTask({
  task,
  onExplain,
  onRetry,
}: {
  task: TaskRecord;
  onExplain: () => void;
  onRetry: () => void;
}) {
  // The retry button stands beside the pressable words and not inside them, so retrying does not
  // open the explanation as well.
  return (
    <View style={[styles.row, styles.failed]}>
      <Press onPress={onExplain} style={styles.words}>
        <Text as="strong">{task.note}</Text>
        <Text as="small" style={styles.id}>
          {task.id}
        </Text>
        <Text as="small">{`${t('Time taken: ')}${formatTimeMs(task.timeTakenMs)}`}</Text>
        <Text as="small" style={styles.state}>
          {t('Status: Failed')}
        </Text>
      </Press>
      <IconButton icon="ph:arrows-clockwise" size={20} label={`${t('Retry')} ${task.note}`} onPress={onRetry} />
    </View>
  );
}

/**
 * Here isRunning concerns this one task, so its button turns into a spinner while the other
 * pending rows keep theirs.
 */
export function PendingTask({ id, isRunning, onExecute }: { id: string; isRunning: boolean; onExecute: () => void }) {
  return (
    <Row id={id} state={<Text as="small">{t('State: Pending')}</Text>}>
      <ExecuteButton label={`${t('Execute')} ${id}`} isBusy={isRunning} onPress={onExecute} />
    </Row>
  );
}

export function CompletedTask({ id }: { id: string }) {
  const state = (
    <Text as="small" style={styles.done}>
      {t('State: Completed')}
    </Text>
  );
  return <Row id={id} state={state} />;
}

/**
 * This constant is declared below the components that use it. That works because they read it
 * while rendering, after the module has finished loading.
 */
const Row = ({ id, state, children }: { id: string; state: ReactNode; children?: ReactNode }) => (
  <View style={styles.row}>
    <View style={styles.words}>
      <Text as="strong" style={styles.id}>
        {id}
      </Text>
      {state}
    </View>
    {children}
  </View>
);

/**
 * The words take all the width that is left, which pushes the control to the end of the row. Ids
 * may be long and without spaces, so they can break at any character instead of running out of the
 * row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: 52, paddingVertical: 6 },
  failed: {
    marginVertical: space.xs,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    backgroundColor: colour.dangerTint,
  },
  words: { flex: 1, gap: 2 },
  id: { wordBreak: 'break-all' },
  state: { color: colour.error },
  done: { color: colour.good },
});
