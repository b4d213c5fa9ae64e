import { ARCHIVES, type Licence } from '../../config/downloads.ts';
import { APP_DATA_URL_BASE } from '../../config/services.ts';
import { SDBaseType, type SDModel } from '../../models/SDModels.ts';
import { licencesOfArchive } from '../downloads/downloadSources.ts';

/** Name of the archive with an image model. */
export const archiveOfModel = (id: string) => `sd/${id}`;

/** The licences of a model, which the user sees before the download. */
export const licencesOfModel = ({ id }: SDModel): readonly Licence[] => licencesOfArchive(archiveOfModel(id));

/** Adapts a built-in model to computers. Most have files only for phones, a few also for computers. */
export function adaptToPlatform(model: SDModel): SDModel {
  if (APP_DATA_URL_BASE || !model.size) return model;
  const source = ARCHIVES[archiveOfModel(model.id)];
  if (!source) return { ...model, isForPhones: true };
  return { ...model, type: SDBaseType.SD1_5, size: source.size ?? model.size };
}
