import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { sceneKey } from '../../roleplay/sceneKey.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { SceneCore } from './SceneCore.ts';
import { findEngineProblem } from './sceneEngine.ts';
import { buildScenePrompt, SCENE_CHARACTER, SCRIPT_FORMAT, toScript } from './script.ts';

/** The cast, and all stored lines. When a line is asked for, the unsent ones go with that request. */
export async function prepareScene(core: SceneCore): Promise<Omit<ChatStart, 'onReady'>> {
  const { roleplayId, sessionId } = core.params;
  const database = await core.database();
  const [stored, { inferenceSettings, samplerPreset }] = await Promise.all([
    database.findChatHistoryBySessionId(sessionId),
    core.userEngine.use(),
  ]);
  const problem = findEngineProblem(inferenceSettings);
  if (problem) throw new Error(problem);
  const { modelPath, persona } = inferenceSettings;
  core.persona = persona;
  core.isLengthLimited = samplerPreset.maxResponseLength > 0;
  core.startedFrom = stored.at(-1)?.timestamp ?? 0;
  const { phase, entries } = core.state;
  const unsent = isModelsTurn(phase) ? entries.filter((line) => line.unsent) : [];
  const said = stored.filter((line) => !unsent.some(({ timestamp }) => timestamp === line.timestamp));
  return {
    sessionId,
    promptCacheId: sceneKey(roleplayId),
    systemPrompt: buildScenePrompt({ ...core.params, sceneDesc: core.state.sceneDesc }, persona),
    inferenceSettings: {
      ...DEFAULT_INFERENCE_SETTINGS,
      modelPath,
      persona,
      promptSettings: SCRIPT_FORMAT,
      title: 'Roleplay',
    },
    history: said.map((line) => ({
      fromUser: line.characterId === 'user',
      message: toScript(line, core.cast),
    })),
    character: SCENE_CHARACTER,
    greeting: null,
    samplerPreset,
  };
}
