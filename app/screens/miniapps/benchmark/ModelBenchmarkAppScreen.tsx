/*
 * Shows the models that can be benchmarked and lets the user select some, configure a run and open
 * the results. One `ModelBenchmarks` object owns the model list, the selection and the flag for
 * the configuration panel; the cards and buttons change that state, and the store subscription
 * renders it again. The progress of a run comes from the separate `benchmarkStatus` store, and a
 * non-null status puts the processing sheet over the screen. The list is loaded when the screen
 * gains focus and again when a run ends.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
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
import { UninterruptibleProcessingBottomSheet } from '../../../components/overlays/UninterruptibleProcessingBottomSheet.tsx';
import { t } from '../../../i18n/translation.ts';
import { benchmarkStatus, ModelBenchmarks } from '../../../services/benchmark/ModelBenchmarks.ts';
import { openLeaderboards } from '../../../services/benchmark/openLeaderboards.ts';
import { BenchmarkCard } from './BenchmarkCard.tsx';
import { BenchmarkConfiguration } from './BenchmarkConfiguration.tsx';

export default function ModelBenchmarkAppScreen({ navigation }: ScreenProps<'ModelBenchmarkAppScreen'>) {
  // The initialiser function runs once per mounted screen, so renders share one object. Creating
  // it directly in the body would lose the selection on each render.
  const [benchmarks] = useState(() => new ModelBenchmarks());
  const { models, selected, isConfiguring } = useStore(benchmarks.state);
  const { status } = useStore(benchmarkStatus);
  const isRunning = status !== null;
  // `useCallback` keeps the effect from running again on each render. The result of
  // `disableDrawerOnEntry` is returned to `useFocusEffect` as its clean-up.
  useFocusEffect(useCallback(() => disableDrawerOnEntry(navigation), [navigation]));
  useFocusEffect(
    useCallback(() => {
      // `isRunning` is a dependency, so the effect runs again when the status returns to null,
      // which loads the list anew after a run. During a run nothing is loaded.
      if (!isRunning) void benchmarks.init();
    }, [benchmarks, isRunning]),
  );
  // Without a history, the welcome screen takes the place of the previous one.
  const goBack = () => (navigation.canGoBack() ? navigation.goBack() : navigation.navigate('WelcomeScreen', {}));
  // With one selected name, `only` is that name and the details button appears. With none or
  // several it is undefined, and the leaderboards button takes that place.
  const [only] = selected.length === 1 ? selected : [];
  // Speeds of 12 and 30 give 30. For an empty or unloaded list `Math.max()` gives -Infinity, which
  // reaches no card because none is rendered then.
  const highest = (name: 'avgPrefillTps' | 'avgDecodeTps') => Math.max(...(models ?? []).map((model) => model[name]));
  const fastest = { avgPrefillTps: highest('avgPrefillTps'), avgDecodeTps: highest('avgDecodeTps') };
  return (
    <Screen picture="characters/max_bg.jpg" cover={0.85}>
      <Header title={t('Model Benchmark')} text={t('Test and share the performance of your models')} onBack={goBack} />
      <Body gap={space.m} contentContainerStyle={styles.content}>
        <Text as="note" style={onPicture}>
          {t('Select one or more models from the list below to run a performance benchmark.')}
        </Text>
        <View style={styles.buttons}>
          <Button
            share
            kind={isConfiguring ? 'quiet' : 'main'}
            disabled={!selected.length}
            onPress={() => benchmarks.state.setState({ isConfiguring: !isConfiguring })}
          >
            {`${t('Configure')} (${selected.length})`}
          </Button>
          {only ? (
            <Button
              share
              kind="quiet"
              onPress={() => navigation.navigate('ModelBenchmarkAppDetailsScreen', { modelName: only })}
            >
              {t('View Details')}
            </Button>
          ) : (
            <Button share kind="quiet" onPress={() => void openLeaderboards()}>
              {t('Leaderboards')}
            </Button>
          )}
        </View>
        {isConfiguring ? <BenchmarkConfiguration benchmarks={benchmarks} /> : null}
        {models?.map((model) => (
          <BenchmarkCard
            key={model.modelName}
            model={model}
            fastest={fastest}
            selected={selected.includes(model.modelName)}
            onPress={() => benchmarks.handleSelectModel(model.modelName)}
          />
        ))}
        {models && !models.length ? (
          <EmptyState
            icon="ph:gauge"
            action={{ label: t('Inference Settings'), onPress: () => navigation.navigate('InferenceSettingsScreen') }}
          >
            {t('There is no model on this device yet.')}
          </EmptyState>
        ) : null}
      </Body>
      {status ? <UninterruptibleProcessingBottomSheet status={status} /> : null}
    </Screen>
  );
}

const styles = StyleSheet.create({
  content: { flexGrow: 1 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
});
