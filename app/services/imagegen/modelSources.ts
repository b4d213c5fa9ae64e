import { ARCHIVES, type Licence } from '../../config/downloads.ts';
import { APP_DATA_URL_BASE } from '../../config/services.ts';
import { SDBaseType, type SDModel } from '../../models/SDModels.ts';
import { licencesOfArchive } from '../downloads/downloadSources.ts';

/** The archive that holds an image model, or its parts. */
export const archiveOfModel = (id: string) => `sd/${id}`;

/** Terms that bind whoever uses the model: the user sees them before the download. */
export const licencesOfModel = ({ id }: SDModel): readonly Licence[] => licencesOfArchive(archiveOfModel(id));

/** What a model of the catalogue is here. Its own files are for phones; a few are offered in another form, too. */
export function asOfferedHere(model: SDModel): SDModel {
  if (APP_DATA_URL_BASE || !model.size) return model;
  const source = ARCHIVES[archiveOfModel(model.id)];
  if (!source) return { ...model, isForPhones: true };
  return { ...model, type: SDBaseType.SD1_5, size: source.size ?? model.size };
}
