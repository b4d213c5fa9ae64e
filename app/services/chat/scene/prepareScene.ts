import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { sceneKey } from '../../roleplay/sceneKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { getSamplerSettings } from '../replies/samplerSettings.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { SceneCore } from './SceneCore.ts';
import { buildScenePrompt, SCRIPT_FORMAT, STAGE, toScript } from './script.ts';
import { findStageProblem } from './stageEngine.ts';

/** What the engine starts from: the cast, and every stored line but those that are part of what is asked next. */
export async function prepareScene(
  core: SceneCore,
  unanswered: readonly ChatMessage[],
): Promise<Omit<ChatStart, 'onReady'>> {
  const { roleplayId, sessionId } = core.params;
  const database = await core.database();
  const [stored, [engine], samplerPreset] = await Promise.all([
    database.findChatHistoryBySessionId(sessionId),
    UserSettingsService.getInferenceSettings(),
    getSamplerSettings(),
  ]);
  const problem = findStageProblem(engine);
  if (problem) throw new Error(problem);
  const { modelPath, persona } = engine;
  core.persona = persona;
  core.isLengthLimited = samplerPreset.maxResponseLength > 0;
  const said = stored.filter((line) => !unanswered.some(({ timestamp }) => timestamp === line.timestamp));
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
    character: STAGE,
    greeting: null,
    samplerPreset,
  };
}
