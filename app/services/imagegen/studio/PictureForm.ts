import { readDecimal, readWhole } from '../../utils/numbers.ts';
import { type SDSettings, UpscalerType } from '../SDSettings.ts';

type NumberField = 'steps' | 'cfg' | 'seed';

/** A model's settings on the screen. The numbers are as typed. */
export type PictureForm = Omit<SDSettings, 'id' | NumberField> & Record<NumberField, string>;

export const EMPTY_FORM: PictureForm = {
  negativePrompt: '',
  dimensions: 512,
  steps: '8',
  cfg: '3',
  seed: '0',
  autoUpscale: false,
  upscalerType: UpscalerType.REALSR,
  promptPrefix: '',
  apiBody: '',
};

export const formOf = ({ id, steps, cfg, seed, ...settings }: SDSettings): PictureForm => ({
  ...settings,
  steps: String(steps),
  cfg: String(cfg),
  seed: String(seed),
});

/** What stands in for a number that can't be used. */
const SPARE = { steps: 15, cfg: 7, seed: 0 };

/** The settings that a form stands for, and the numbers that took the place of what was typed. */
export function readForm(id: string, form: PictureForm, leastCfg: number) {
  const replaced: Partial<Record<NumberField, string>> = {};
  const read = (field: NumberField, value: number, least: number) => {
    if (value >= least) return value;
    replaced[field] = String(SPARE[field]);
    return SPARE[field];
  };
  const settings: SDSettings = {
    id,
    negativePrompt: form.negativePrompt,
    dimensions: form.dimensions,
    steps: read('steps', readWhole(form.steps), 1),
    cfg: read('cfg', readDecimal(form.cfg), leastCfg),
    seed: read('seed', readWhole(form.seed), Number.NEGATIVE_INFINITY),
    autoUpscale: form.autoUpscale,
    upscalerType: form.upscalerType,
    promptPrefix: form.promptPrefix,
    apiBody: form.apiBody,
  };
  return { settings, replaced };
}
