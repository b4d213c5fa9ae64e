import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { createRegexFromString } from '../../utils/language.ts';
import { matchUntrustedPattern } from '../../utils/patterns/untrustedPatterns.ts';
import { askForTime, namesAnyTime, saysOnlyWhen } from '../../utils/tagger/askTagger.ts';
import type { MeantTime } from '../../utils/tagger/time/readTime.ts';
import type { Agent } from '../Agent.ts';
import { findTimeOnce } from '../findTimeOnce.ts';
import type { Intent } from '../intents/INTENT.ts';
import { AGENT_TEMPLATES } from '../templates/AGENT_TEMPLATES.ts';
import {
  ABOUT_LATEST,
  ABOUT_WHAT_IS_SET,
  ANOTHER_ONE,
  ANOTHER_REQUEST,
  DECLINES_WHAT_IS_SET,
} from '../templates/requests.ts';
import { findRecentTime } from '../tools/findRecentTime.ts';
import type { TriggerResult } from '../tools/ITool.ts';
import { AgentTriggerType } from '../triggers/AgentTrigger.ts';
import { cancels, givesUp, PATIENCE, type Wish } from './Wish.ts';

export interface Chosen {
  agent: Agent;
  trigger: TriggerResult;
}

export type Fulfillable = Chosen & { wish: Wish };

/**
 * What a message wants: an agent's work, something that still lacks its time, to know or change what is set, or none of it
 * any more, which may be only a figure of speech. It may also tell something, in which a time for the open wish is hidden.
 */
type Meaning = Fulfillable | 'no time' | 'perhaps a time' | 'what is set' | 'no more' | undefined;

interface Candidate extends Chosen {
  /** Where the words stand that it reacts to. */
  at: number;
  lacksTime: boolean;
}

const INTENTS_ABOUT_SET: readonly (Intent | null)[] = [
  'alarm_query',
  'alarm_remove',
  'calendar_query',
  'calendar_remove',
];
/** In the languages of the interface, for which there are no patterns of requests. */
const CALENDAR =
  /calend[aá]ri|calendrier|agenda|kalend[ae]r|календар|(?<!du )lịch(?! s[ửự])|カレンダー|캘린더|달력|日[历曆程]/i;
/** Shows whether only the time is missing. */
const ANY_TIME: MeantTime = { start: new Date(), end: null, isWholeDay: false };

/** "Schedule dinner at 7 and remind me 2 hours before" is one wish. */
const OWN_REMINDER = /\bremind (?:me|us) [^.!?]*\b(?:before|earlier|ahead)\b/i;

/** In any chat: each opening of the assistant begins a new one, whose first message may say "No, make it 8". */
let lastSetAt = Number.NEGATIVE_INFINITY;
const SOON_MS = 5 * 60_000;

/** Finds out which agent the user's messages are for. A wish may take several of them. */
export class WishReader {
  /** The wish that isn't done yet. */
  open: Wish | null = null;
  /** How many messages ago something was set. */
  private sinceSet = Number.POSITIVE_INFINITY;
  /** What was set last in this chat, and is asked for again by "Set another one for 8". */
  private latest: Wish | null = null;

  constructor(
    private readonly agents: readonly Agent[],
    private readonly classify: (text: string) => Promise<Intent | null>,
  ) {
    const canSet = agents.some(({ needsTime }) => needsTime);
    if (canSet && Date.now() - lastSetAt < SOON_MS) this.sinceSet = PATIENCE - 1;
  }

  /** An alarm, timer or event has been set. The next messages may be about it. */
  markAsSet(wish: Wish | null): void {
    this.sinceSet = 0;
    this.latest = wish?.agent.needsTime ? wish : null;
    lastSetAt = Date.now();
  }

  async read(text: string, context: AgentExecutionContext): Promise<Meaning> {
    const givesUpOpen = this.open !== null && givesUp(text);
    const open = this.takeOpen(text);
    this.sinceSet++;
    const intent = await this.classify(text);
    const candidates = await this.findCandidates(text, intent, context);
    const [chosen] = candidates;
    // An agent that the user has made knows better.
    if (!chosen || isOwn(chosen.agent)) {
      const aboutSet = await this.findAboutSet(text, intent, chosen?.at ?? text.length);
      if (aboutSet) return aboutSet;
      if (!givesUpOpen && (await this.isAboutLatest(text, chosen?.at))) return 'what is set';
    }
    if (chosen) {
      const hasReminder = !chosen.agent.needsClockTime && OWN_REMINDER.test(text);
      const isOther = ({ at, agent }: Candidate) =>
        at !== chosen.at && at < text.length && !(hasReminder && agent.needsClockTime);
      return this.begin(text, chosen, candidates.some(isOther), context);
    }
    if (!open && this.sinceSet > PATIENCE) return undefined;
    const another = open ? null : ANOTHER_ONE.exec(text);
    if (another && (/\d|\bset\b/i.test(text) || (await namesAnyTime(text))))
      return this.latest ? this.repeat(this.latest, text, another.index + another[0].length) : 'what is set';
    if (await saysOnlyWhen(text, open?.words)) return open ? this.complete(open, text) : 'what is set';
    // "Schedule the dentist on Friday." "At what time?" "They expect me at 9."
    if (open?.time?.isWholeDay && (await askForTime(text))?.isWholeDay === false) return this.complete(open, text);
    if (open && !open.call) return isEnough(await askForTime(text), open.agent) ? 'perhaps a time' : undefined;
    if (!open?.call?.hasAsked) return undefined;
    // "What for?" "Gym."
    const words = `${open.words}\n${text}`;
    return meaningOf({ ...open, words }, { triggered: true, regexMatches: [], dateTime: open.time });
  }

  /** Of the model's reply: only whether an agent reacts to it. */
  async findTriggered(
    text: string,
    context: AgentExecutionContext,
    { intent = null, agents = this.agents, findTime = findTimeOnce(text) }: Search = {},
  ): Promise<Chosen[]> {
    const results = await Promise.all(
      agents.map(async (agent) => ({ agent, trigger: await agent.shouldTrigger(text, intent, context, findTime) })),
    );
    const triggered = results.filter(({ trigger }) => trigger.triggered);
    return triggered.sort((a, b) => scoreOf(b.agent) - scoreOf(a.agent));
  }

  private takeOpen(text: string): Wish | null {
    const isStopped = this.open?.call && !this.open.call.hasAsked;
    // Without a reply the user has stopped it, or the message wasn't sent.
    const open = isStopped ? this.open?.earlier : this.open;
    this.open = open?.patience && !givesUp(text) ? { ...open, patience: open.patience - 1 } : null;
    return this.open;
  }

  /** Whether a message is about what is set, and says so before the words of another wish. */
  private async findAboutSet(text: string, intent: Intent | null, other: number): Promise<Meaning> {
    if (await standsBefore(other, ABOUT_WHAT_IS_SET, text)) return 'what is set';
    const isIntended = other === text.length && INTENTS_ABOUT_SET.includes(intent);
    return isIntended || (await standsBefore(other, DECLINES_WHAT_IS_SET, text)) ? 'no more' : undefined;
  }

  /** "Cancel that", soon after something was set. */
  private async isAboutLatest(text: string, other = text.length): Promise<boolean> {
    if (this.sinceSet > PATIENCE) return false;
    const isGivenUp = other === text.length && (this.sinceSet === 1 ? givesUp(text) : cancels(text));
    return isGivenUp || standsBefore(other, ABOUT_LATEST, text);
  }

  /** The best one first. */
  private async findCandidates(
    text: string,
    intent: Intent | null,
    context: AgentExecutionContext,
  ): Promise<Candidate[]> {
    const complete = await this.findTriggered(text, context, { intent });
    const others = this.agents.filter((agent) => agent.needsTime && !complete.some((found) => found.agent === agent));
    const undated = await this.findTriggered(text, context, { intent, agents: others, findTime: async () => ANY_TIME });
    const small = text.toLowerCase();
    const placed = (chosen: Chosen, lacksTime: boolean): Candidate => {
      const [words] = chosen.trigger.regexMatches;
      return { ...chosen, lacksTime, at: words ? small.indexOf(words.toLowerCase()) : text.length };
    };
    const candidates = [
      ...complete.map((chosen) => placed(chosen, false)),
      // Many messages are taken for events without naming one.
      ...undated
        .filter(({ agent, trigger }) => agent.needsClockTime || trigger.regexMatches.length || CALENDAR.test(text))
        .map((chosen) => placed(chosen, true)),
    ].sort((a, b) => scoreOf(b.agent) - scoreOf(a.agent));
    const [first] = candidates;
    if (!first || !isOwn(first.agent)) return candidates;
    // Of the app's own agents the one whose words come first: the others' words may only be part of an email.
    return candidates.filter(({ agent }) => isOwn(agent)).sort((a, b) => a.at - b.at);
  }

  private async begin(
    text: string,
    { agent, trigger, at, lacksTime }: Candidate,
    hasOthers: boolean,
    context: AgentExecutionContext,
  ): Promise<Meaning> {
    // "Set alarms for 7 and 8."
    const isSeveral = agent.needsClockTime && Boolean(trigger.dateTime?.end);
    const rest = text.slice(at + 1).replace(OWN_REMINDER, '');
    const hasMore = isOwn(agent) && (hasOthers || isSeveral || ANOTHER_REQUEST.test(rest));
    const wish: Wish = { agent, words: text, time: trigger.dateTime, hasMore, patience: PATIENCE };
    if (!lacksTime) {
      // The time that belongs to these words, if the message names several.
      const wishAt = at || Number(hasOthers);
      const own = wishAt && trigger.dateTime && agent.needsTime ? await askForTime(text, { wishAt }) : null;
      return meaningOf(wish, {
        ...trigger,
        dateTime: own && !(own.isWholeDay && agent.needsClockTime) ? own : trigger.dateTime,
      });
    }
    // "Put it in my calendar." In "Schedule lunch with Anna" the chat's last time belongs to something else.
    const isMentioned = !agent.needsClockTime && /\b(?:it|that|this|them)\b/i.test(text);
    const earlier = isMentioned ? await findRecentTime(context) : null;
    if (earlier) return meaningOf(wish, { ...trigger, dateTime: earlier });
    this.open = { ...wish, time: null };
    return 'no time';
  }

  /** "Set a new one for 8", behind whose "one" the time begins. It's the same day if no other one is named. */
  private async repeat({ agent, words: earlier }: Wish, text: string, end: number): Promise<Meaning> {
    const thing = agent.tools.some(({ toolId }) => toolId === 'set-timer') ? 'timer' : 'alarm';
    const words = `${agent.needsClockTime ? thing : 'event'}${text.slice(end)}`;
    const changed = await askForTime(`${earlier}, no,${text.slice(end)}`);
    const isChanged = !isSame(changed, await askForTime(earlier));
    const time = isChanged ? changed : agent.needsClockTime ? await askForTime(words) : null;
    const wish: Wish = { agent, words, time: null, hasMore: false, patience: PATIENCE };
    if (isEnough(time, agent)) return meaningOf(wish, { triggered: true, regexMatches: [], dateTime: time });
    // "Another one for 2 lovers" asks for a poem.
    if (!/\bset\b/i.test(text)) return undefined;
    this.open = wish;
    return 'no time';
  }

  private async complete(open: Wish, text: string): Promise<Meaning> {
    const words = `${open.words}, ${text}`;
    const readWith = ({ words: wish }: Wish) => askForTime(text, { wish });
    // "Remind me tomorrow." "At 7." "No, at 8."
    const corrected = open.earlier ? await readWith(open.earlier) : null;
    const dateTime = isEnough(corrected, open.agent) ? corrected : await readWith(open);
    if (isEnough(dateTime, open.agent)) {
      return meaningOf({ ...open, words, earlier: open }, { triggered: true, regexMatches: [], dateTime });
    }
    this.open = { ...open, words };
    return 'no time';
  }
}

const isEnough = (time: MeantTime | null, { needsClockTime }: Agent): boolean =>
  time !== null && !(time.isWholeDay && needsClockTime);

/** What is counted from now on moves on while it's read. */
const isSame = (one: MeantTime | null, other: MeantTime | null): boolean =>
  one && other ? Math.abs(one.start.getTime() - other.start.getTime()) < 60_000 : one === other;

interface Search {
  intent?: Intent | null;
  agents?: readonly Agent[];
  findTime?: () => Promise<MeantTime | null>;
}

const meaningOf = (wish: Wish, trigger: TriggerResult): Meaning => ({
  agent: wish.agent,
  trigger: { ...trigger, words: wish.words },
  wish: { ...wish, time: trigger.dateTime },
});

async function standsBefore(place: number, pattern: string, text: string): Promise<boolean> {
  const match = await matchUntrustedPattern(text, createRegexFromString(pattern));
  return match !== null && (match.index ?? 0) <= place;
}

const isOwn = ({ id }: Agent): boolean => AGENT_TEMPLATES.some((template) => template.id === id);

function scoreOf({ triggers }: Agent): number {
  const patterns: string[] = [AgentTriggerType.ON_PHRASE, AgentTriggerType.ON_REGEX];
  const points = triggers.map(
    ({ type, exclusivity }) => Number(exclusivity === 'AND') + Number(patterns.includes(type)),
  );
  return points.reduce((sum, point) => sum + 100 * point, 0);
}
