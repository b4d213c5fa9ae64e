/*
 * Lists the download tasks with their state and progress, and gives each one the button that fits
 * its state. A DownloadList object loads the tasks and carries out the actions, and the screen
 * redraws from its store. Rows get both the task and the list, so a press goes from the row
 * through the action table back to the list. Titles and icons aren't stored with a task but are
 * derived from its id.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { AppIcon } from '../../components/AppIcon.tsx';
import { Empty } from '../../components/Empty.tsx';
import { Header } from '../../components/Header.tsx';
import { Hint } from '../../components/Hint.tsx';
import type { IconName } from '../../components/Icon.tsx';
import { IconButton } from '../../components/IconButton.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Screen } from '../../components/Screen.tsx';
import { Text } from '../../components/Text.tsx';
import { useTranslation } from '../../components/Translation.tsx';
import { colour, space } from '../../components/theme.ts';
import { DownloadList } from '../../services/download-manager-service/DownloadList.ts';
import { DownloadManagerService } from '../../services/download-manager-service/DownloadManagerService.ts';
import { formatBytes } from '../../services/utils/numbers.ts';

/** Every download of the app. */
export default function DownloadManagerAppScreen({ navigation }: ScreenProps<'DownloadManagerAppScreen'>) {
  const { t } = useTranslation();
  // Created once with the translation function of the first render, and kept for as long as the
  // screen is mounted.
  const [list] = useState(() => new DownloadList(t));
  // The message about no downloads needs both an empty list and finished loading, so it doesn't
  // appear while tasks may still arrive. Tasks that are already known stay visible during loading.
  const { loading, tasks } = useStore(list.state);
  // Runs once after mounting, since the list object never changes. The promise is dropped because
  // an effect may only return a cleanup function.
  useEffect(() => {
    void list.refresh();
  }, [list]);
  return (
    <Screen picture="dark_bg.jpg" cover={0.85}>
      <Header title={t('Download Manager')} text={t('Manage downloads from Veyra')} onBack={navigation.goBack} />
      <ScrollView contentContainerStyle={styles.content}>
        <Hint>{t("See and manage Veyra's download tasks. You can choose to pause/cancel/resume any task.")}</Hint>
        {loading ? <ActivityIndicator size={36} color={colour.primary} aria-label={t('Loading...')} /> : null}
        {!loading && !tasks.length ? <Empty icon="ph:download-simple">{t('No active downloads found.')}</Empty> : null}
        {tasks.map((task) => (
          <TaskRow key={task.id} task={task} list={list} />
        ))}
      </ScrollView>
    </Screen>
  );
}

/**
 * The list is an argument of act, so the table can live outside the components and be shared by
 * all rows.
 */
interface Action {
  icon: IconName;
  label: string;
  act: (list: DownloadList, task: DownloadTask) => Promise<void>;
}

/**
 * Partial, because not every state has an action: a task in a state without an entry is still
 * listed, but has no button. The labels are translation keys, translated when the row is drawn, as
 * no translation function exists at this level.
 */
const ACTIONS: Partial<Record<DownloadTask['state'], Action>> = {
  DOWNLOADING: { icon: 'ph:stop-fill', label: 'Stop download', act: (list, task) => list.stop(task) },
  PAUSED: { icon: 'ph:play-fill', label: 'Resume download', act: (list, task) => list.resume(task) },
  DONE: { icon: 'ph:trash', label: 'Delete download', act: (list, task) => list.delete(task) },
};

/**
 * Holds no state of its own. The button is chosen anew from the task's state on each render, so a
 * DOWNLOADING task that becomes PAUSED swaps its stop button for a resume button.
 */
function TaskRow({ task, list }: { task: DownloadTask; list: DownloadList }) {
  const { t } = useTranslation();
  const action = ACTIONS[task.state];
  return (
    <View style={styles.row}>
      <AppIcon source={DownloadManagerService.getIconFromTaskId(task.id)} size={54} />
      <View style={styles.words}>
        <Text as="label">{t(DownloadManagerService.getTitleFromTaskId(task.id))}</Text>
        <Text as="note" style={styles.id}>{`${t('Id: ')}${task.id}`}</Text>
        <Text as="note">{`${t('State: ')}${task.state}`}</Text>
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
 * The words take the space left between icon and button. Ids can be long and without spaces, so
 * they may break at any character; that is a web style which the React Native types don't know,
 * hence the cast.
 */
const styles = StyleSheet.create({
  content: { flexGrow: 1, gap: space.xl, padding: space.xl },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  words: { flex: 1 },
  id: { wordBreak: 'break-all' } as object,
});
