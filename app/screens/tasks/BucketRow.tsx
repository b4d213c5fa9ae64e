/*
 * Draws one bucket as an icon, a name, its counts and a control that runs its pending tasks. The
 * parent supplies the numbers and the action, so the row decides nothing but what to show.
 * ExecuteButton is exported because the rows of single pending tasks use it too.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, roomForText, space, textRow } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import type { TaskCounts } from '../../services/tasks/TaskOverview.ts';
import type { TaskBucket } from '../../services/tasks/taskBuckets.ts';

interface Props {
  bucket: TaskBucket;
  counts?: TaskCounts;
  isBusy: boolean;
  onExecute: () => void;
}

/** A kind of task with its numbers, and a button to run the pending ones. */
export function BucketRow({ bucket, counts, isBusy, onExecute }: Props) {
  // Missing counts, or a missing number within them, become 0. The queued number is shown even
  // then, while the other two are left out at 0: with 3 pending, 0 completed and 1 failed, the row
  // reads Queued: 3 and Failed: 1.
  const { pending = 0, completed = 0, failed = 0 } = counts ?? {};
  return (
    <View style={styles.row}>
      <AppIcon source={bucket.icon} size={42} />
      <View style={styles.words}>
        <Text as="label">{t(bucket.name)}</Text>
        <View style={styles.counts}>
          <Text as="note">{`${t('Queued:')} ${pending}`}</Text>
          {completed ? <Text as="note" style={styles.good}>{`${t('Completed:')} ${completed}`}</Text> : null}
          {failed ? <Text as="note" style={styles.bad}>{`${t('Failed:')} ${failed}`}</Text> : null}
        </View>
      </View>
      <ExecuteButton label={`${t('Execute')} ${t(bucket.name)}`} isBusy={isBusy} onPress={onExecute} />
    </View>
  );
}

/**
 * While busy, the spinner takes the place of the button, so there is nothing to press a second
 * time. It carries the same label, so a screen reader can still tell which action is running.
 */
export function ExecuteButton({ label, isBusy, onPress }: { label: string; isBusy: boolean; onPress: () => void }) {
  if (isBusy) return <ActivityIndicator size={20} color={colour.primary} style={styles.spinner} aria-label={label} />;
  return <IconButton icon="ph:play-fill" size={20} color={colour.primary} label={label} onPress={onPress} />;
}

const styles = StyleSheet.create({
  row: { ...textRow, gap: space.m },
  words: roomForText(),
  counts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.m },
  good: { color: colour.good },
  bad: { color: colour.error },
  spinner: { width: 44, height: 44 },
});
