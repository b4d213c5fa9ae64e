import type { AgentExecutionContext } from '../context/contextSources.ts';
import { ownWords } from '../turns/ownWords.ts';
import type { SessionCore } from './SessionCore.ts';

/** For the agents' next work, which ends the current one. `isOutput`: they read a reply, not the user's message. */
export function buildAgentContext(core: SessionCore, isOutput: boolean): AgentExecutionContext {
  const { state, params, engine, sessionId } = core;
  return {
    chatHistory: state.entries.map((entry) => {
      const fromUser = entry.characterId === 'user';
      return { fromUser, message: fromUser ? ownWords(entry, params.sharedMarks) : entry.message };
    }),
    abortSignal: core.restartAgentsWork(),
    is_output: isOutput,
    is_voice_mode: state.voice.isOn,
    room: engine.talkRoom / 2,
    ignoresGrammars: state.inferenceSettings.type !== 'local',
    characterId: params.character.id,
    sessionId,
  };
}
