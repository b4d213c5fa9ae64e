/*
 * Lists the app's download tasks with their progress and gives each row the one action that fits
 * its state. A `DownloadList` made by the screen holds the tasks and is refreshed once on mount;
 * its store drives the rendering. The rows get that list along with their task, look up the action
 * by state and call back into the list, so the screen itself keeps no copy of a task.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import type { IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { Body } from '../../components/layout/Body.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import { DownloadList } from '../../services/downloads/DownloadList.ts';
import { DownloadManagerService } from '../../services/downloads/DownloadManagerService.ts';
import { formatBytes } from '../../services/utils/numbers.ts';

/** Every download of the app. */
export default function DownloadManagerAppScreen({ navigation }: ScreenProps<'DownloadManagerAppScreen'>) {
  // One list per mount. The rows receive the same object, so their actions work on the list that
  // is being shown.
  const [list] = useState(() => new DownloadList());
  const { loading, tasks } = useStore(list.state);
  useEffect(() => {
    // `void` drops the promise: the outcome is read from `list.state`, not from the call.
    void list.refresh();
  }, [list]);
  // The empty notice waits for loading to end, so it does not show up before the first answer. The
  // rows do not wait: tasks already in the store stay visible under the spinner during a refresh.
  return (
    <Screen picture="dark_bg.jpg" cover={0.85}>
      <Header title={t('Download Manager')} text={t('Manage downloads from Veyra')} onBack={navigation.goBack} />
      <Body gap={space.xl} contentContainerStyle={styles.content}>
        <Hint>
          {t(
            "Veyra's downloads. Stop one that runs, go on with one that stands still, or take a finished one off the list.",
          )}
        </Hint>
        {loading ? <ActivityIndicator size={36} color={colour.primary} aria-label={t('Loading...')} /> : null}
        {!loading && !tasks.length ? (
          <EmptyState icon="ph:download-simple">{t('No active downloads found.')}</EmptyState>
        ) : null}
        {tasks.map((task) => (
          <TaskRow key={task.id} task={task} list={list} />
        ))}
      </Body>
    </Screen>
  );
}

/**
 * What the button of a row looks like and does.
 */
interface Action {
  icon: IconName;
  /**
   * The untranslated text. The row passes it through `t` when it renders, because the table below
   * is built once, when the module loads.
   */
  label: string;
  /**
   * Takes the list and the task as arguments, so one constant table can serve all rows.
   */
  act: (list: DownloadList, task: DownloadTask) => Promise<void>;
}

/**
 * Partial on purpose of its type: a state without an entry here gets a row without a button. To
 * offer an action for another state, add it here; the row needs no change.
 */
const ACTIONS: Partial<Record<DownloadTask['state'], Action>> = {
  DOWNLOADING: { icon: 'ph:stop-fill', label: 'Stop download', act: (list, task) => list.stop(task) },
  PAUSED: { icon: 'ph:play-fill', label: 'Resume download', act: (list, task) => list.resume(task) },
  DONE: { icon: 'ph:trash', label: 'Delete download', act: (list, task) => list.delete(task) },
};

/**
 * The task carries no title or picture that is used here; both are looked up from its id. The
 * numbers are shown as downloaded/total, each formatted on its own.
 */
function TaskRow({ task, list }: { task: DownloadTask; list: DownloadList }) {
  // Undefined for a state that is not in the table. Looked up on each render, so a paused download
  // that runs again changes from play to stop.
  const action = ACTIONS[task.state];
  return (
    <View style={styles.row}>
      <AppIcon source={DownloadManagerService.getIconFromTaskId(task.id)} size={54} />
      <View style={styles.words}>
        <Text as="label">{DownloadManagerService.getTitleFromTaskId(task.id)}</Text>
        <Text as="note" style={styles.id}>{`${t('Id: ')}${task.id}`}</Text>
        <Text as="note">{`${t('State: ')}${t(task.state)}`}</Text>
        <Text as="note">
          {`${t('Progress: ')}${formatBytes(task.bytesDownloaded)}/${formatBytes(task.bytesTotal)}`}
        </Text>
      </View>
      {action ? (
        <IconButton
          icon={action.icon}
          label={t(action.label)}
          color={colour.primary}
          onPress={() => action.act(list, task)}
        />
      ) : null}
    </View>
  );
}

/**
 * `flexGrow` lets short content fill the height of the body. `break-all` lets a long id without
 * spaces wrap inside the row.
 */
const styles = StyleSheet.create({
  content: { flexGrow: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  words: { flex: 1 },
  id: { wordBreak: 'break-all' },
});
