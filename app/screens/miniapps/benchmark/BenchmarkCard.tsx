/*
 * Shows one model's benchmark averages as a card. Both speeds are set in relation to the highest
 * ones in the list, while memory, processor load and time are plain values. Selection is
 * controlled by the parent.
 */
import { Tag } from '../../../components/layout/Tag.tsx';
import { t } from '../../../i18n/translation.ts';
import type { ModelBenchmarkSummary } from '../../../services/database/BenchmarkTable.ts';
import { formatTimeMs } from '../../../services/utils/dates.ts';
import { formatBytes, formatDecimals } from '../../../services/utils/numbers.ts';
import { EngineIcon } from '../../engines/EngineIcon.tsx';
import { StatCard } from './StatCard.tsx';

/**
 * `fastest` must come from the same list as `model`, otherwise a share can exceed 1.
 */
interface Props {
  model: ModelBenchmarkSummary;
  /** The highest speeds in the list. */
  fastest: Pick<ModelBenchmarkSummary, 'avgPrefillTps' | 'avgDecodeTps'>;
  selected: boolean;
  onPress: () => void;
}

/** Average speeds of a model, compared with the other models. */
export function BenchmarkCard({ model, fastest, selected, onPress }: Props) {
  // With 15 tokens per second and a maximum of 30, the share is 0.5. A maximum of 0 gives 0
  // instead of a division by zero.
  const speed = (label: string, name: keyof typeof fastest) => ({
    label: t(label),
    value: formatDecimals(model[name], 2),
    large: true,
    share: fastest[name] ? model[name] / fastest[name] : 0,
  });
  // The icon gets the name without its ending: `model.gguf` becomes `model`.
  return (
    <StatCard
      lead={<EngineIcon engine="local" path={model.modelName.replace(/\.\w+$/, '')} size={32} />}
      title={model.modelName}
      aside={<Tag>{`${t('Runs')}: ${model.runs}`}</Tag>}
      rows={[
        [speed('Prefill (t/s)', 'avgPrefillTps'), speed('Decode (t/s)', 'avgDecodeTps')],
        [
          { label: t('RAM Usage'), value: formatBytes(model.avgMaxRam) },
          { label: t('CPU Usage'), value: `${model.avgMaxCpu.toFixed(0)}%` },
          { label: t('Time Taken'), value: formatTimeMs(model.avgTimeTakenMs) },
        ],
      ]}
      selected={selected}
      onPress={onPress}
    />
  );
}
