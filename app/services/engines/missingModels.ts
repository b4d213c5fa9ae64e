/*
 * Keeps track of engines whose local model file is gone. After a restore the paths of such files
 * are stored, and wasNotRestored looks a path up there later. For a character whose saved engine
 * uses a given file, findSubstitute only reads and proposes another engine; detachCharacter does
 * the storing.
 */
import type { InferenceSettings } from '../../models/User.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { modelAndServer, savedEngineName } from './engineNames.ts';
import { isModelThere, isSameFile } from './modelFiles.ts';

const { SAVED_INFERENCE_SETTINGS, MODELS_NOT_RESTORED } = UserSettingKey;

/**
 * Cloud engines pass without a check, since they need no file here.
 */
const hasModel = async ({ type, modelPath }: InferenceSettings) =>
  type !== 'local' || (modelPath !== '' && (await isModelThere(modelPath)));

/** After a restore, so that the user can be told why these files aren't there. */
export async function rememberMissingModels(): Promise<void> {
  const [[current], saved] = await Promise.all([
    UserSettingsService.getInferenceSettings(),
    UserSettingsService.getSetting(SAVED_INFERENCE_SETTINGS),
  ]);
  const missing: string[] = [];
  for (const engine of [current, ...saved]) if (!(await hasModel(engine))) missing.push(engine.modelPath);
  // Replaces the earlier list even when nothing is missing, so paths from a previous restore don't
  // linger.
  await UserSettingsService.saveSetting(MODELS_NOT_RESTORED, missing);
}

export async function wasNotRestored(path: string): Promise<boolean> {
  const missing = await UserSettingsService.getSetting(MODELS_NOT_RESTORED);
  return missing.some((other) => isSameFile(other, path));
}

const idsOf = ({ attachedCharId }: InferenceSettings) => attachedCharId?.split(',') ?? [];

/** The name of the saved engine by which a character uses this file, and the engine that it would get without that one. */
export async function findSubstitute(characterId: string, path: string) {
  const saved = await UserSettingsService.getSetting(SAVED_INFERENCE_SETTINGS);
  // The index is kept because an engine without a title is named by its place: index 2 becomes
  // "#3".
  const index = saved.findIndex((engine) => isSameFile(engine.modelPath, path) && idsOf(engine).includes(characterId));
  const engine = saved[index];
  if (!engine) return undefined;
  const savedEngine = savedEngineName(engine, index);
  const [current] = await UserSettingsService.getInferenceSettings();
  const others = await UserSettingsService.getInferenceSettings(characterId);
  // The character's own engines come before the current one, and the first whose model is there
  // wins.
  for (const other of [...others, current]) {
    if (await hasModel(other)) return { savedEngine, engine: other, name: modelAndServer(other) };
  }
  // Without `name`, the result says that not even the current engine has its model.
  return { savedEngine, engine: current };
}

/** This character no longer uses saved engines with this file. Others do. */
export async function detachCharacter(characterId: string, path: string): Promise<void> {
  const saved = await UserSettingsService.getSetting(SAVED_INFERENCE_SETTINGS);
  const others = (engine: InferenceSettings) => idsOf(engine).filter((id) => id !== characterId);
  // Entries keep their order and number. "a,b" without "a" becomes "b", and an empty string is
  // left when nobody else uses the engine.
  await UserSettingsService.saveSetting(
    SAVED_INFERENCE_SETTINGS,
    saved.map((engine) =>
      isSameFile(engine.modelPath, path) ? { ...engine, attachedCharId: others(engine).join(',') } : engine,
    ),
  );
}
