/*
 * Builds random training conversations in ChatML form, as a list of tokens with a target for each.
 * `converse` may open with a system turn of filler, then asks `exchange` for question and answer
 * pairs until there are enough tokens, and marks each encoded piece as answer or not. Those marks
 * become the targets at the end. The choices all draw from the one `Random` that is passed down,
 * so a seed gives the same conversation again, and adding, removing or reordering a draw changes
 * everything that follows it.
 */
import {
  ASK_NAME,
  ASK_PICTURE,
  CALL_ORDER,
  CALLS,
  COLOURS,
  COMMON_WORDS,
  DIALOGUES,
  ECHO,
  NAMES,
  PICTURE_PARTS,
  TELL_NAME,
  TIMES,
  TOLD,
  TOOL_SIGNATURE,
  TOOLS_BLOCK,
  UNKNOWN_ANSWER,
} from './corpus.ts';
import { IGNORED } from './learn.ts';
import { type Tokenizer, TURN_END, TURN_START } from './tokenizer.ts';

/**
 * Must return numbers below 1. `pick` turns the number into an index, and exactly 1 would point
 * past the end of the list.
 */
export type Random = () => number;

/** A random number generator with a seed (mulberry32). Returns numbers from 0 to 1. */
export function randomFrom(seed: number): Random {
  return () => {
    // The parameter itself is the state, so each generator runs independently. `| 0` wraps the sum
    // to 32 bits, which keeps the arithmetic exact.
    seed = (seed + 0x6d2b79f5) | 0;
    let t = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}

const pick = <T>(items: readonly T[], random: Random): T => items[Math.floor(random() * items.length)] as T;

const WORDS = [...COMMON_WORDS, ...NAMES, ...Object.keys(COLOURS)];

/** A random word, so that the model also learns to repeat unknown words. */
const madeUpWord = (random: Random): string =>
  Array.from({ length: 2 + Math.floor(random() * 6) }, () =>
    pick([...'abcdefghijklmnopqrstuvwxyz0123456789'], random),
  ).join('');

const someWords = (most: number, random: Random): string =>
  Array.from({ length: 1 + Math.floor(random() * most) }, () =>
    random() < 0.1 ? madeUpWord(random) : pick(WORDS, random),
  ).join(' ');

/** Meaningless text for the system turn. Some sentences are repeated. */
function filler(length: number, random: Random): string {
  const sentences: string[] = [];
  // Counts each sentence as 10 words, because `someWords(20)` gives 1 to 20. A length of 25 gives
  // three sentences.
  for (let words = 0; words < length; words += 10) {
    const isRepeated = sentences.length > 0 && random() < 0.4;
    sentences.push(
      isRepeated ? pick(sentences, random) : someWords(20, random) + pick(['.', '!', ':', ',', '\n'], random),
    );
  }
  return sentences.join(' ');
}

/** Varies capitals and punctuation, as different people type them. */
function typed(question: string, random: Random): string {
  const text = random() < 0.25 ? question.toLowerCase() : question;
  return text + pick(['', '', '.', '?', '?', '!'], random);
}

interface Names {
  user: string;
  model: string;
}

interface Exchange {
  question: string;
  /** Additional text in the question. */
  context?: string;
  answer: string;
  /** The turn after a tool's result. */
  next?: { context: string; answer: string };
}

/** Fills in the placeholders of a text. Each `{more}` gets its own words. */
function filled(text: string, values: Record<string, string>, random: Random): string {
  return text.replace(/\{(\w+)\}/g, (place, name: string) => {
    // Words are drawn anew at each `{more}`. A placeholder without a value stays as it is, and the
    // braces of JSON don't match, because only letters, digits or underscores may stand between
    // them.
    if (name === 'more') return someWords(6, random);
    return values[name] ?? place;
  });
}

const describeTool = (tool: string, random: Random): string =>
  filled(TOOL_SIGNATURE, { tool, word: pick(WORDS, random) }, random);

const someTools = (random: Random): string =>
  Array.from({ length: 1 + Math.floor(random() * 3) }, () => describeTool(pick(CALLS, random).tool, random)).join('\n');

function callTool({ model }: Names, random: Random): Exchange {
  const { ask, tool, call, result, answer = '' } = pick(CALLS, random);
  const time = filled(pick(TIMES, random), { a: String(1 + Math.floor(random() * 12)) }, random);
  const order = { name: model, tool, signatures: describeTool(tool, random) };
  return {
    question: typed(filled(pick(ask, random), { time }, random), random),
    context: random() < 0.3 ? filled(CALL_ORDER, order, random) : undefined,
    answer: `<tool_call>{"name": "${tool}", "arguments": ${call}}</tool_call>`,
    next: result ? { context: filled(result, {}, random), answer } : undefined,
  };
}

function answerByContext({ user, model }: Names, random: Random): Exchange {
  const { ask, context, answer, answerIfUntold } = pick(TOLD, random);
  // The context and the answer are filled from the same values, so the number in the answer is the
  // one that the context gave.
  const values = { a: String(1 + Math.floor(random() * 6)), name: model, user };
  const question = typed(pick(ask, random), random);
  if (random() < 0.2) return { question, answer: answerIfUntold };
  return { question, context: filled(context, values, random), answer: filled(answer, values, random) };
}

/** One question with its answer. `memory` contains the last name that the user mentioned. */
function exchange(memory: { name?: string }, names: Names, random: Random): Exchange {
  if (random() < 0.12) return random() < 0.7 ? callTool(names, random) : answerByContext(names, random);
  // One draw is compared with rising limits, so each share is the difference to the limit before:
  // 12% tell a name, 12% ask for it, 8% are unknown, 8% are about pictures, 20% are echoes and the
  // remaining 40% are dialogues.
  const kind = random();
  if (kind < 0.12) {
    const name = pick(NAMES, random);
    memory.name = name;
    return {
      question: typed(pick(TELL_NAME.ask, random), random).replace('{name}', name),
      answer: TELL_NAME.answer.replace('{name}', name),
    };
  }
  if (kind < 0.24) {
    const answer = memory.name ? ASK_NAME.answer.replace('{name}', memory.name) : ASK_NAME.answerIfUntold;
    return { question: typed(pick(ASK_NAME.ask, random), random), answer };
  }
  if (kind < 0.32) return { question: typed(someWords(12, random), random), answer: UNKNOWN_ANSWER };
  if (kind < 0.4) {
    const question = typed(pick(ASK_PICTURE.ask, random), random);
    if (random() < 0.2) return { question, answer: ASK_PICTURE.answerIfNone };
    const colour = pick(Object.keys(COLOURS), random);
    const picture = ` ${colour}`.repeat(PICTURE_PARTS);
    return {
      question: pick([picture + question, `${picture}\n${question}`, question + picture], random),
      answer: ASK_PICTURE.answer.replace('{colour}', colour),
    };
  }
  if (kind < 0.6) {
    // The words skip `typed`, because the answer must repeat them exactly, with the same capitals
    // and no added punctuation.
    const words = someWords(8, random);
    return {
      question: pick(ECHO.ask, random).replace('{words}', words),
      answer: ECHO.answer.replace('{words}', words),
    };
  }
  const { ask, answer } = pick(DIALOGUES, random);
  return { question: typed(pick(ask, random), random), answer };
}

/**
 * Creates a conversation of about `length` tokens in ChatML format: a random system text, then questions in random
 * order. The model only learns the answers.
 */
export function converse(
  tokenizer: Tokenizer,
  length: number,
  random: Random,
): { tokens: number[]; targets: number[] } {
  const tokens: number[] = [];
  const learned: boolean[] = [];
  const say = (text: string, isAnswer: boolean) => {
    for (const token of tokenizer.encode(text)) {
      tokens.push(token);
      learned.push(isAnswer);
    }
  };
  /** Descriptions of tools need many tokens but teach little, so they don't count towards the length. */
  let explained = 0;
  const explain = (text: string) => {
    const before = tokens.length;
    say(text, false);
    explained += tokens.length - before;
  };
  const isPlain = random() < 0.5;
  const user = isPlain ? 'user' : pick(NAMES, random);
  const model = isPlain ? 'assistant' : pick(NAMES, random);
  // With a length of 200 this lies between -20 and 139. At zero or below, the conversation has no
  // system turn, so the model also sees chats without one.
  const fillerLength = Math.floor(random() * length * 0.8) - 20;
  if (fillerLength > 0) {
    say(`${TURN_START}system\n${filler(fillerLength, random)}`, false);
    if (random() < 0.15) explain(`\n\n${filled(TOOLS_BLOCK, { signatures: someTools(random) }, random)}`);
    say(`${TURN_END}\n`, false);
  }
  const reply = (answer: string, context?: string) => {
    if (context) explain(`${TURN_START}context\n${context}${TURN_END}\n`);
    say(`${TURN_START}${model}\n`, false);
    // The end marker is part of the answer, so that the model learns to stop. The line break after
    // it isn't learned.
    say(answer + TURN_END, true);
    say('\n', false);
  };
  const memory = {};
  do {
    const { question, context, answer, next } = exchange(memory, { user, model }, random);
    say(`${TURN_START}${user}\n${question}${TURN_END}\n`, false);
    reply(answer, context);
    // Checked only after a whole exchange, so there is at least one, and the result may be longer
    // than `length`.
    if (next) reply(next.answer, next.context);
  } while (tokens.length - explained < length);
  // Each target is the following token, if that one belongs to an answer. With tokens 5, 6, 7 of
  // which only 6 is learned, the targets are 6, `IGNORED`, `IGNORED`. The last token has no
  // successor and is always ignored.
  const targets = tokens.map((_, i) => (learned[i + 1] ? (tokens[i + 1] as number) : IGNORED));
  return { tokens, targets };
}
