/*
 * Draws the part above the list of single tasks: a row for each bucket with its counts, then
 * buttons that act on many tasks at once. It keeps no state of its own. Counts and flags are read
 * from the store of the TaskOverview passed in, and presses call methods of that same object, so
 * the effect of a press comes back through the store. The last section has a title and no content,
 * because the task rows follow right below it in the list that uses this component as its header.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { space } from '../../../design/theme.ts';
import { Group } from '../../components/layout/Group.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { IdleHint } from '../../components/layout/IdleHint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import type { TaskOverview } from '../../services/tasks/TaskOverview.ts';
import { TASK_BUCKETS } from '../../services/tasks/taskBuckets.ts';
import { BucketRow } from './BucketRow.tsx';

/** The kinds of tasks, and actions for all of them. */
export function AllTasks({ tasks }: { tasks: TaskOverview }) {
  // No selector is given, so a change to any field of the store draws this part again. The button
  // that stops background work takes no busy flag, unlike the others, and isDeletingQueued holds
  // back just the button that deletes the queue.
  const { counts, isBusy, isDeletingQueued, runsInBackground } = useStore(tasks.state);
  return (
    <View style={styles.head}>
      <Hint>{t("See and manage Veyra's background tasks. You can choose to execute any tasks immediately.")}</Hint>
      <Section title={t('All Tasks By Category')}>
        <Hint>
          {t(
            'Tasks are queued by numerous apps and services in Veyra. You can execute any individual tasks manually by clicking the "play" icon besides each task.',
          )}
        </Hint>
        <IdleHint />
        <Group>
          {TASK_BUCKETS.map((bucket) => (
            <BucketRow
              key={bucket.key}
              bucket={bucket}
              counts={counts[bucket.key]}
              isBusy={isBusy}
              onExecute={() => void tasks.executeBucket(bucket)}
            />
          ))}
        </Group>
      </Section>
      <View style={styles.buttons}>
        <Button busy={isBusy} onPress={() => void tasks.executeAll()}>
          {t('Execute All Now')}
        </Button>
        {runsInBackground ? (
          <Button kind="quiet" onPress={() => void tasks.stopBackgroundExecution()}>
            {t('Stop Background Execution')}
          </Button>
        ) : null}
        <Button soft kind="danger" busy={isBusy || isDeletingQueued} onPress={() => void tasks.deleteQueued()}>
          {t('Delete All Queued')}
        </Button>
        <Button soft kind="danger" busy={isBusy} onPress={() => void tasks.deleteFailed()}>
          {t('Delete All Failed')}
        </Button>
      </View>
      <Section title={t('All Tasks')}>{null}</Section>
    </View>
  );
}

const styles = StyleSheet.create({
  head: { gap: space.xl, paddingBottom: space.s },
  buttons: { gap: 10 },
});
