/*
 * Lists the benchmark runs of one model and lets the user select, delete and share them. A
 * `BenchmarkRuns` object holds the state and does the work: the screen loads it once, renders what
 * its store contains and passes each press back to it. An open report is part of that state and
 * appears above the list.
 */
import { useEffect, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { Text } from '../../../../design/Text.tsx';
import { onPicture, space } from '../../../../design/theme.ts';
import { Body } from '../../../components/layout/Body.tsx';
import { EmptyState } from '../../../components/layout/EmptyState.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { t } from '../../../i18n/translation.ts';
import { BenchmarkRuns } from '../../../services/benchmark/BenchmarkRuns.ts';
import { ReportModal } from './ReportModal.tsx';
import { RunDetailsCard } from './RunDetailsCard.tsx';

export default function ModelBenchmarkAppDetailsScreen(props: ScreenProps<'ModelBenchmarkAppDetailsScreen'>) {
  const { navigation, route } = props;
  const { modelName } = route.params;
  // Another model name gives a new object with its own state, and the effect below then loads its
  // runs.
  const details = useMemo(() => new BenchmarkRuns(modelName), [modelName]);
  const { runs, selected, report } = useStore(details.state);
  // `void` drops the result, because React accepts only a cleanup function from an effect.
  useEffect(() => void details.load(), [details]);
  // Here the result is returned, so React uses it as the cleanup.
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  // Undefined unless exactly one run is selected, since a report covers a single run.
  const [only] = selected.length === 1 ? selected : [];
  // Until the runs are loaded, neither cards nor the empty message appear, and deleting is
  // disabled. Without a selection, the delete button is labelled for all runs.
  return (
    <Screen picture="characters/max_bg.jpg" cover={0.85}>
      <Header title={t('Benchmark Runs')} onBack={navigation.goBack} />
      <Body gap={space.m} contentContainerStyle={styles.content}>
        <Text as="heading" role="heading" style={onPicture}>
          {modelName}
        </Text>
        <View style={styles.buttons}>
          <Button share kind="quiet" icon="ph:trash" disabled={!runs?.length} onPress={() => void details.delete()}>
            {selected.length ? t('Delete ({{count}})', { count: String(selected.length) }) : t('Delete All')}
          </Button>
          {only ? (
            <Button share onPress={() => void details.openReport(only)}>
              {t('View Report')}
            </Button>
          ) : null}
        </View>
        {runs?.map((run) => (
          <RunDetailsCard
            key={run.id}
            run={run}
            selected={selected.includes(run.id)}
            onPress={() => details.select(run.id)}
          />
        ))}
        {runs && !runs.length ? (
          <EmptyState icon="ph:gauge">{t('No benchmark runs found for this model.')}</EmptyState>
        ) : null}
      </Body>
      {report ? (
        <ReportModal
          text={report.text}
          isSharing={report.isSharing}
          onShare={() => void details.shareReport()}
          onClose={details.closeReport}
        />
      ) : null}
    </Screen>
  );
}

/**
 * The content fills the height even if it's short, and the buttons wrap if a row is too narrow.
 */
const styles = StyleSheet.create({
  content: { flexGrow: 1 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
});
