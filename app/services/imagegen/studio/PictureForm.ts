/*
 * Converts between the stored settings of an image model and a form whose number fields are
 * strings, so that half-typed input can stay as it is. formOf fills the form, and readForm parses
 * it and reports which numbers it had to replace.
 */
import { readDecimal, readWhole } from '../../utils/numbers.ts';
import { type SDSettings, UpscalerType } from '../SDSettings.ts';

type NumberField = 'steps' | 'cfg' | 'seed';

/** The settings of a model in the form. Numbers are stored as typed. */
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

/** Replace invalid numbers. */
const FALLBACKS = { steps: 15, cfg: 7, seed: 0 };

/** Converts the form into settings. `replaced` has the numbers that replace invalid ones. */
export function readForm(id: string, form: PictureForm, minCfg: number) {
  const replaced: Partial<Record<NumberField, string>> = {};
  // NaN fails this comparison too, so unreadable input gets the fallback like a number that is too
  // small. With minCfg 1, a cfg of 0.5 becomes 7; with minCfg 0 it stays 0.5. The seed has no
  // lower limit, so negative ones pass.
  const read = (field: NumberField, value: number, min: number) => {
    if (value >= min) return value;
    replaced[field] = String(FALLBACKS[field]);
    return FALLBACKS[field];
  };
  const settings: SDSettings = {
    id,
    negativePrompt: form.negativePrompt,
    dimensions: form.dimensions,
    steps: read('steps', readWhole(form.steps), 1),
    cfg: read('cfg', readDecimal(form.cfg), minCfg),
    seed: read('seed', readWhole(form.seed), Number.NEGATIVE_INFINITY),
    autoUpscale: form.autoUpscale,
    upscalerType: form.upscalerType,
    promptPrefix: form.promptPrefix,
    apiBody: form.apiBody,
  };
  return { settings, replaced };
}
