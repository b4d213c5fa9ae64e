/*
 * Lets the user edit the prompt and start a benchmark. Prompt and selection live in the store of
 * `benchmarks`, so this component keeps no state of its own.
 */
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { Field } from '../../../components/controls/Field.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { t } from '../../../i18n/translation.ts';
import type { ModelBenchmarks } from '../../../services/benchmark/ModelBenchmarks.ts';

export function BenchmarkConfiguration({ benchmarks }: { benchmarks: ModelBenchmarks }) {
  // Typing writes to the store, which renders the field again with the new text.
  const { prompt, selected } = useStore(benchmarks.state);
  // The button needs at least one selected model and a prompt that isn't just spaces.
  return (
    <Section title={t('Benchmark Configuration')}>
      <Field
        multiline
        label={t('Prompt')}
        placeholder={t('Enter the prompt for the benchmark...')}
        value={prompt}
        onChangeText={(changed) => benchmarks.state.setState({ prompt: changed })}
      />
      <Hint>{t('The LLM will start generating a response after this prompt.')}</Hint>
      <Button disabled={!selected.length || !prompt.trim()} onPress={() => void benchmarks.runNow()}>
        {t('Run Benchmark Now')}
      </Button>
    </Section>
  );
}
