/*
 * Turns one stored benchmark run into the title and the two rows of numbers of a `StatCard`.
 * Speeds and memory go into the large first row, the circumstances of the run into the second.
 * Selection belongs to the parent.
 */
import { Icon } from '../../../../design/Icon.tsx';
import { colour } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';
import type { ModelBenchmarkRun } from '../../../services/database/BenchmarkTable.ts';
import { humaniseDate } from '../../../services/utils/dates.ts';
import { formatBytes, formatDecimals } from '../../../services/utils/numbers.ts';
import { StatCard } from './StatCard.tsx';

/**
 * Keys are values of `hardwareAcceleration`. A value without an entry is shown as CPU, so a new
 * accelerator needs an entry here to appear under its own name.
 */
const HARDWARE: Record<string, string> = {
  vulkan: 'GPU (Vulkan)',
  opencl: 'GPU (OpenCL)',
  metal: 'GPU (Apple)',
  qualcomm: 'NPU (Qualcomm)',
};

interface Props {
  run: ModelBenchmarkRun;
  selected: boolean;
  onPress: () => void;
}

/**
 * An `ngl` of 0 is shown as "0"; a dash appears just for null or undefined, because `??` lets zero
 * pass.
 */
export function RunDetailsCard({ run, selected, onPress }: Props) {
  return (
    <StatCard
      lead={<Icon name="ph:calendar-blank" size={18} color={selected ? colour.primary : colour.muted} />}
      title={humaniseDate(new Date(run.dateRun))}
      rows={[
        [
          { label: t('Prefill (t/s)'), value: formatDecimals(run.prefillTps, 2), large: true },
          { label: t('Decode (t/s)'), value: formatDecimals(run.decodeTps, 2), large: true },
          { label: t('RAM Usage'), value: formatBytes(run.maxRam), large: true },
        ],
        [
          { label: t('CPU Usage'), value: `${run.maxCpu.toFixed(0)}%` },
          { label: t('Hardware'), value: HARDWARE[run.hardwareAcceleration] ?? 'CPU' },
          { label: t('Layers Offloaded'), value: String(run.ngl ?? '–') },
        ],
      ]}
      selected={selected}
      onPress={onPress}
    />
  );
}
