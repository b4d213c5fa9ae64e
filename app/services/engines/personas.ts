import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import type { InferenceSettings, Persona } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { messageOf } from '../utils/errors.ts';
import { copyIfUserSelectedImage } from '../utils/pickedImages.ts';
import type { EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';
import { storeEngines } from './savedEngines.ts';

export async function selectPersona(settings: EngineSettings, persona: Persona): Promise<void> {
  await settings.updateInferenceSettings({ ...settings.now.current, persona });
}

export function isSamePersona(a: Persona | null | undefined, b: Persona): boolean {
  return a?.name === b.name && a.desc === b.desc && (a.profileImg || null) === (b.profileImg || null);
}

/** The address of a chosen photo; null when the user closed the picker. */
export async function selectProfileImage(settings: EngineSettings): Promise<string | null> {
  try {
    const { files } = await phone.images.pick({ media: 'photos' });
    return files[0]?.uri ?? null;
  } catch (error) {
    settings.alert('Error', messageOf(error));
    return null;
  }
}

/**
 * `index` -1 adds a new persona. Either way the current engine uses it. Its picture is a stored one, or one just
 * picked. False when that can't be copied: nothing is saved then.
 */
export async function savePersona(settings: EngineSettings, index: number, persona: Persona): Promise<boolean> {
  try {
    const picture = { uri: persona.profileImg };
    const profileImg = await copyIfUserSelectedImage(picture, USER_LOCAL_FILE_FOLDER, crypto.randomUUID());
    const saved = { ...persona, profileImg };
    const { personas } = settings.now;
    await Promise.all([
      storeList(settings, withEntry(personas, index, saved)),
      selectPersona(settings, saved),
      storeEngines(settings, withCorrected(settings.now.savedEngines, personas[index], saved)),
    ]);
    await deleteUnusedPortraits().catch(console.warn);
    return true;
  } catch (error) {
    settings.alert('Error', messageOf(error));
    return false;
  }
}

/** A saved engine that uses it keeps its copy, picture included. */
export async function deletePersona(settings: EngineSettings, index: number): Promise<void> {
  const { personas, current, defaultPersona } = settings.now;
  const deleted = personas[index];
  await Promise.all([
    storeList(settings, withoutEntry(personas, index)),
    deleted && isSamePersona(current.persona, deleted) ? selectPersona(settings, defaultPersona) : undefined,
  ]);
  await deleteUnusedPortraits().catch(console.warn);
}

/** Deletes the user's pictures that no persona has any more. At the start only older ones: a new one may not be saved yet. */
export async function deleteUnusedPortraits(youngest = 0): Promise<void> {
  if (await (await Database.getInstance()).isRestoring()) return;
  const files = await phone.files.list(`${DOCUMENTS}/${USER_LOCAL_FILE_FOLDER}`);
  const { SAVED_INFERENCE_SETTINGS, SAVED_PERSONAS } = UserSettingKey;
  const personas = await Promise.all([
    UserSettingsService.getDefaultPersona(),
    UserSettingsService.getInferenceSettings(),
    UserSettingsService.getMultipleSettings([SAVED_INFERENCE_SETTINGS, SAVED_PERSONAS]),
  ]);
  const used = JSON.stringify(personas);
  const isUnused = ({ name, modified }: (typeof files)[number]) =>
    !used.includes(name) && modified < Date.now() - youngest;
  await Promise.all(files.filter(isUnused).map(({ path }) => phone.files.delete(path)));
}

/** Characters with a saved engine get the persona from its copy there, so unchanged copies are corrected too. */
export const withCorrected = (engines: readonly InferenceSettings[], before: Persona | undefined, saved: Persona) =>
  engines.map((engine) => (before && isSamePersona(engine.persona, before) ? { ...engine, persona: saved } : engine));

function storeList(settings: EngineSettings, personas: Persona[]): Promise<void> {
  return settings.change({ personas }, () => UserSettingsService.saveSetting(UserSettingKey.SAVED_PERSONAS, personas));
}
