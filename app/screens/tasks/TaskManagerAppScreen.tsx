/*
 * Shows all background tasks in one scrolling list, with the summary and the group actions as its
 * header. A single TaskOverview owns the data: the screen opens it on mount, reads its store,
 * passes it to AllTasks and closes it on unmount. The three lists in the store are merged into
 * rows, and each row calls back into the same object. Whenever the store holds a status, a sheet
 * with it covers the screen.
 */
import { useEffect, useMemo, useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { colour, edge, fadeEdges, space } from '../../../design/theme.ts';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { UninterruptibleProcessingBottomSheet } from '../../components/overlays/UninterruptibleProcessingBottomSheet.tsx';
import { t } from '../../i18n/translation.ts';
import { TaskOverview } from '../../services/tasks/TaskOverview.ts';
import type { TaskRecord } from '../../services/tasks/TaskRecord.ts';
import { AllTasks } from './AllTasks.tsx';
import { CompletedTask, FailedTask, PendingTask } from './TaskRow.tsx';

/**
 * Failed rows alone carry a task; for the other two states just the id is known. The drawing code
 * relies on this.
 */
type Row = { id: string; task?: TaskRecord; state: 'failed' | 'pending' | 'completed' };

/** Pending, completed and failed background tasks. */
export default function TaskManagerAppScreen({ navigation }: ScreenProps<'TaskManagerAppScreen'>) {
  // The function form creates the object for the first render and keeps it, so the effect below
  // does not open and close a new one on every render.
  const [tasks] = useState(() => new TaskOverview());
  const { loading, failed, pending, completed, runningId, status } = useStore(tasks.state);
  useEffect(() => {
    void tasks.open();
    return () => tasks.close();
  }, [tasks]);
  // Failed tasks come first, then pending, then completed. The rows are rebuilt only if one of the
  // three arrays is replaced, so changing an array in place would not show.
  const rows = useMemo<Row[]>(
    () => [
      ...failed.map((task) => ({ id: task.id, task, state: 'failed' as const })),
      ...pending.map((id) => ({ id, state: 'pending' as const })),
      ...completed.map((id) => ({ id, state: 'completed' as const })),
    ],
    [failed, pending, completed],
  );
  // A task marks a failed row, and testing for it first also narrows its type for the callbacks.
  // Whatever is neither failed nor completed is pending.
  const draw = ({ item: { id, task, state } }: { item: Row }) => {
    if (task)
      return <FailedTask task={task} onExplain={() => tasks.explainFailure(task)} onRetry={() => tasks.retry(task)} />;
    if (state === 'completed') return <CompletedTask id={id} />;
    return <PendingTask id={id} isRunning={id === runningId} onExecute={() => tasks.execute(id)} />;
  };
  // The running id is not part of the rows, so extraData tells the list to redraw when it changes.
  // Keys start with the state, which keeps "failed 7" and "pending 7" apart if an id is in two
  // lists.
  return (
    <Screen picture="apps/taskmanager/thumbnail.jpg" focus="80%" cover={0.85}>
      <Header title={t('Task Manager')} text={t("Manage Veyra's background tasks")} onBack={navigation.goBack} />
      <FlatList
        data={rows}
        extraData={runningId}
        keyExtractor={({ state, id }) => `${state} ${id}`}
        renderItem={draw}
        style={styles.list}
        contentContainerStyle={styles.content}
        ListHeaderComponent={<AllTasks tasks={tasks} />}
        ListFooterComponent={
          loading && !rows.length ? (
            <ActivityIndicator size={20} color={colour.primary} aria-label={t('Loading...')} />
          ) : null
        }
      />
      {status ? <UninterruptibleProcessingBottomSheet status={status} /> : null}
    </Screen>
  );
}

const styles = StyleSheet.create({
  list: fadeEdges(),
  content: { paddingTop: space.l, paddingHorizontal: edge.screen, paddingBottom: 40 },
});
