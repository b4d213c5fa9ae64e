import { SDBaseType } from '../../../models/SDBaseType.ts';
import type { SDModel } from '../../../models/SDModels.ts';
import { isFound } from '../../utils/text.ts';

/** Where a model runs. */
export type Place = 'cpu' | 'npu' | 'cloud';

/** Kinds that aren't here belong nowhere: no filter hides them. */
const PLACES: Partial<Record<SDBaseType, Place>> = {
  [SDBaseType.SD1_5]: 'cpu',
  [SDBaseType.SDXL_TURBO]: 'cpu',
  [SDBaseType.SD_MNN]: 'cpu',
  [SDBaseType.SD_QNN]: 'npu',
  [SDBaseType.SD_VEYRACLOUD]: 'cloud',
  [SDBaseType.SD_WEBUI]: 'cloud',
};

export const placeOf = ({ type }: SDModel): Place | undefined => PLACES[type];

export interface ModelFilters {
  search: string;
  /** "downloaded" and places, as they are stored. */
  kinds: readonly string[];
  tags: readonly string[];
}

/** The models that the user wants to see. */
export const filterModels = (models: readonly SDModel[], filters: ModelFilters): SDModel[] =>
  models.filter((model) => isWanted(model, filters));

function isWanted(model: SDModel, { search, kinds, tags }: ModelFilters): boolean {
  if (!isFound(search, model.name)) return false;
  if (kinds.length) {
    // Whoever looks for what can run now wants all of it, whatever its tags.
    if (model.downloaded && kinds.includes('downloaded')) return true;
    const place = placeOf(model);
    if (place && !kinds.includes(place)) return false;
  }
  return !tags.length || model.tags.some((tag) => tags.includes(tag));
}
