import { SDBaseType } from '../../../models/SDBaseType.ts';
import type { SDModel } from '../../../models/SDModels.ts';
import { matchesSearch } from '../../utils/text.ts';

/** Where a model runs. */
export type Place = 'cpu' | 'npu' | 'cloud';

/** Types that are missing here aren't hidden by any filter. */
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
  /** Stored values: "downloaded" and places. */
  kinds: readonly string[];
  tags: readonly string[];
}

/** The models that match search and filters. */
export const filterModels = (models: readonly SDModel[], filters: ModelFilters): SDModel[] =>
  models.filter((model) => matchesFilters(model, filters));

function matchesFilters(model: SDModel, { search, kinds, tags }: ModelFilters): boolean {
  if (!matchesSearch(search, model.name)) return false;
  if (kinds.length) {
    // This filter ignores the tags.
    if (model.downloaded && kinds.includes('downloaded')) return true;
    const place = placeOf(model);
    if (place && !kinds.includes(place)) return false;
  }
  return !tags.length || model.tags.some((tag) => tags.includes(tag));
}
