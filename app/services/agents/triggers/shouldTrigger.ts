import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { createRegexFromString } from '../../utils/language.ts';
import { matchUntrustedPattern } from '../../utils/patterns/untrustedPatterns.ts';
import type { MeantTime } from '../../utils/tagger/time/readTime.ts';
import { isRecord } from '../../utils/values.ts';
import { callIn } from '../calls/callIn.ts';
import type { Intent } from '../intents/INTENT.ts';
import type { TriggerResult } from '../tools/ITool.ts';
import { findCalledTool } from '../tools/TOOLS.ts';
import { type AgentTrigger, AgentTriggerType } from './AgentTrigger.ts';

/** What triggers are checked against. */
export interface Occasion {
  text: string;
  intent: Intent | null;
  context: AgentExecutionContext;
  /** Finds the day or time that the text means. */
  findTime(): Promise<MeantTime | null>;
}

export const NOT_TRIGGERED: TriggerResult = { triggered: false, regexMatches: [], dateTime: null };
/** On a reply these are only conditions: otherwise an agent would answer itself, as it says or speaks something of the kind. */
const CONDITIONS: string[] = [AgentTriggerType.ON_DATETIME, AgentTriggerType.ON_VOICE_MODE];
export const isCondition = ({ type }: AgentTrigger, { is_output }: Pick<AgentExecutionContext, 'is_output'>): boolean =>
  is_output && CONDITIONS.includes(type);

const fired = (...regexMatches: string[]): TriggerResult => ({ triggered: true, regexMatches, dateTime: null });

export async function shouldTrigger({ type, data = {} }: AgentTrigger, occasion: Occasion): Promise<TriggerResult> {
  const { text, intent, context, findTime } = occasion;
  switch (type) {
    case AgentTriggerType.ON_INTENT:
      return !context.is_output && intent !== null && intent === data.intent ? fired() : NOT_TRIGGERED;
    case AgentTriggerType.ON_REGEX: {
      if (context.is_output !== Boolean(data.trigger_on_output)) return NOT_TRIGGERED;
      const matches = await matchUntrustedPattern(text, createRegexFromString(data.regex ?? ''));
      // Optional groups may be undefined.
      return matches ? fired(...matches.filter((match) => match !== undefined)) : NOT_TRIGGERED;
    }
    case AgentTriggerType.ON_PHRASE: {
      const phrase = (data.phrase ?? '').toLowerCase();
      return !context.is_output && text.toLowerCase().includes(phrase) ? fired(phrase) : NOT_TRIGGERED;
    }
    case AgentTriggerType.ON_DATETIME: {
      const dateTime = await findTime();
      return dateTime ? { ...fired(), dateTime } : NOT_TRIGGERED;
    }
    case AgentTriggerType.ON_MCP_TOOL: {
      const wanted = toolNameIn(data.tool_json ?? '');
      return firedByCall(occasion, (name) => name === wanted);
    }
    case AgentTriggerType.ON_VEYRA_TOOL:
      if (!context.is_output) return NOT_TRIGGERED;
      return firedByCall(occasion, (name) => {
        const called = findCalledTool(name)?.toolId;
        return called !== undefined && called === (data.tool_id || called);
      });
    case AgentTriggerType.ON_VOICE_MODE:
      return context.is_voice_mode ? fired() : NOT_TRIGGERED;
    default:
      return NOT_TRIGGERED;
  }
}

function firedByCall({ text, context }: Occasion, isMeant: (name: string) => boolean): TriggerResult {
  const call = callIn(text, context);
  const name = call && toolNameIn(call.json);
  return name && isMeant(name) ? { ...fired(call.whole, call.json), isByCall: true } : NOT_TRIGGERED;
}

/** The tool's name in a description or call. */
export function toolNameIn(json: string): string | undefined {
  try {
    const tool: unknown = JSON.parse(json);
    return isRecord(tool) && typeof tool.name === 'string' ? tool.name : undefined;
  } catch (error) {
    console.warn('A tool that can not be read triggers nothing:', error);
    return undefined;
  }
}
