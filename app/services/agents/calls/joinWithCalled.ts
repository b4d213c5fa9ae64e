import type { ToolResult } from '../../chat/context/contextSources.ts';
import type { AgentRunResult } from '../Agent.ts';
import { textOf } from '../tools/textOf.ts';
import { joinWithinRoom } from './joinWithinRoom.ts';

/** In letters. It may stand in any other text by chance. */
const SHORT_RESULT = 10;

/** The model gets the called tool's result, and what an agent has made of it. */
export function joinWithCalled(called: ToolResult, result: AgentRunResult, room?: number): ToolResult {
  const both = { ...called, ...result, imgPath: result.imgPath ?? called.imgPath };
  const [found, added] = [textOf(called.output), textOf(result.output)];
  // Who asks for another call repeats what was found.
  const isRepeated = result.waitingForLLM || found === added || (found.length > SHORT_RESULT && added.includes(found));
  return isRepeated ? both : { ...both, output: joinWithinRoom(found, added, room) };
}
