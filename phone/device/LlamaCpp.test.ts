/*
 * Runs whole chats and single texts through the phone's ports with tiny models, and checks
 * replies, events, logs and the files left on disk. Chat wraps one run: each step clears the
 * collected text and events, calls the port and then waits for a ready or error event. How much
 * the engine had to read is taken from the "read N tokens" lines in the run's log; small numbers
 * there show that earlier state was used again. Both models must be copied to the documents folder
 * before the first test.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rm, stat, truncate, utimes, writeFile } from 'node:fs/promises';
import { readGgufFileInfo } from 'node-llama-cpp';
import sharp from 'sharp';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { device } from '../../tests/support/testDevice.ts';
import { writeGguf } from '../../tools/tiny-model/gguf.ts';
import { Kind } from '../../tools/tiny-model/tokenizer.ts';
import type { ReplyMode } from '../ports/chatLoop.ts';
import type { ReplOptions } from '../ports/LlamaCpp.ts';
import { phone } from '../ports/phone.ts';

/** Never lets a reply end. */
const ENDLESS = 'root ::= [a-z ] root';

const STOP = '<|im_end|>';
const PREFIX = '\n<|im_start|>user\n';
/**
 * Begins with STOP, so it closes the question before it opens the reply.
 */
const SUFFIX = `${STOP}\n<|im_start|>assistant\n`;
const MODEL = '/documents/tiny-chat.gguf';
const SIGHT = '/documents/tiny-chat-mmproj.gguf';

/**
 * Gives both fields from one text, so that a test which spreads it into its options can't let them
 * drift apart.
 */
const system = (text: string) => ({ systemPrompt: text, prompt: `<|im_start|>system\n${text}${STOP}` });
const turn = (question: string) => `${PREFIX}${question}${SUFFIX}`;
const real = (path: string) => device.context.appPaths.real(path);
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * With a temperature of 0 the most likely word is taken each time, so the tests can compare whole
 * sentences.
 */
const OPTIONS: ReplOptions = {
  ...system('You are kind.'),
  logFile: '/caches/logs/chat.log',
  model: MODEL,
  unused: null,
  visionModel: null,
  stopString: STOP,
  inputPrefix: PREFIX,
  inputSuffix: SUFFIX,
  sessionFile: '',
  promptCacheFile: '',
  npuDevices: '',
  temperature: 0,
  dynamicTemperatureRange: 0.5,
  topP: 1,
  topK: 40,
  minP: 0.1,
  contextSize: 2048,
  // On a busy machine, two would wait for each other all the time.
  threads: 1,
  batchSize: 8,
  flashAttention: false,
  noMemoryMapping: false,
  kvCacheType: 'f16',
  repetitionPenalty: 1,
  dryMultiplier: 0,
  dryBase: 1.75,
  dryAllowedLength: 2,
  repetitionPenaltyRange: 512,
  dryPenaltyRange: 1024,
  xtcProbability: 0,
  xtcThreshold: 0.1,
  mirostatMode: 0,
  mirostatTau: 1.2,
  mirostatEta: 0.1,
  groupAttentionFactor: 0,
  groupAttentionWidth: 0,
  gpuLayers: 0,
  longestReply: 200,
};

/** One chat loop and what it reports. */
class Chat {
  /**
   * Gives each chat a run name of its own. The events of all chats reach all listeners, and only
   * this name tells them apart.
   */
  private static count = 0;
  readonly run = `run ${++Chat.count}`;
  readonly options: ReplOptions;
  text = '';
  error = '';
  /** What came since the last step began, pieces and progress left out. */
  events: string[] = [];
  /**
   * Counts the ready events. The log should hold one "read N tokens" line for each, and read()
   * waits until both numbers agree.
   */
  private steps = 0;
  /**
   * Does nothing until the first step puts its resolver here.
   */
  private settle = () => {};

  constructor(options: Partial<ReplOptions> = {}) {
    // What a test passes wins over both the defaults and the log file named after the run.
    this.options = { ...OPTIONS, logFile: `/caches/logs/${this.run}.log`, ...options };
    const { LlamaCpp } = phone;
    LlamaCpp.on('REPL_MSG', (piece, { run }) => {
      if (run === this.run) this.text += piece;
    });
    for (const name of ['REPL_STATS', 'REPL_READY', 'REPL_ERROR'] as const) {
      LlamaCpp.on(name, (payload, { run }) => {
        if (run !== this.run) return;
        this.events.push(name);
        if (name === 'REPL_ERROR') this.error = payload ?? '';
        if (name === 'REPL_READY') this.steps++;
        // After an error the chat may still get ready.
        if (name === 'REPL_READY') this.settle();
        // The 50 ms let a ready event that follows the error still count as part of this step. The
        // timer keeps the resolver it was given, so if it fires late, it can't settle a step that
        // has begun since.
        if (name === 'REPL_ERROR') setTimeout(this.settle, 50);
      });
    }
  }

  /**
   * Also comes back when the model can't be loaded, because an error settles the step too. Tests
   * for failures then look at events and error.
   */
  async start(): Promise<this> {
    await this.until(() => phone.LlamaCpp.repl_start(this.options, this.run));
    return this;
  }

  /**
   * Sends the text as it is, without the marks of a turn. The result holds only the pieces that
   * came during this step, so a reply that goes on from given words comes back without them.
   */
  async send(text: string, mode: ReplyMode | null = null, grammar = '', image = ''): Promise<string> {
    await this.until(() => phone.LlamaCpp.repl_send_msg(text, 0, grammar, mode, image, this.run));
    return this.text;
  }

  ask(question: string, grammar?: string): Promise<string> {
    return this.send(turn(question), null, grammar);
  }

  /**
   * Doesn't go through until(), so it neither clears what was collected nor takes over the
   * resolver. That is why STOP can be sent while the step of the reply is still waiting.
   */
  command(text: 'STOP' | 'KILL'): Promise<void> {
    return phone.LlamaCpp.repl_send_msg(text, 1, null, null, null, this.run);
  }

  /** Closes the chat; done when its session file is there. */
  async close(): Promise<void> {
    const { sessionFile } = this.options;
    await this.command('KILL');
    // A missing file and an empty one both count as not written yet. Without a session file there
    // is nothing to wait for, and this returns as soon as KILL is sent.
    while (sessionFile && !(await stat(await real(sessionFile)).catch(() => null))?.size) await pause(10);
  }

  /** How many tokens were read for the start and for each reply. */
  async read(): Promise<number[]> {
    for (;;) {
      const log = await readFile(await real(this.options.logFile), 'utf8');
      const counts = [...log.matchAll(/read (\d+) tokens/g)].map(([, count]) => Number(count));
      // The log may lag behind the events.
      if (counts.length === this.steps) return counts;
      await pause(5);
    }
  }

  private async until(step: () => Promise<void>): Promise<void> {
    this.text = '';
    this.events = [];
    // The resolver must be in place before the call is made. If the ready event came first, it
    // would settle nothing and the step would wait for ever.
    const settled = new Promise<void>((resolve) => {
      this.settle = resolve;
    });
    await step();
    // Nothing comes before the call that causes it is done.
    expect(this.events).toEqual([]);
    await settled;
  }
}

/** The prompt with which the app opens such a chat again. */
const reopened = (start: string, questions: string[], replies: string[]) =>
  start + questions.map((question, index) => turn(question) + replies[index]).join(STOP) + STOP;

// Tests that need a changed or damaged model write it under another name, so these two stay whole
// for the rest.
beforeAll(async () => {
  for (const file of [MODEL, SIGHT]) await copyFile(`tests/fixtures/${file.split('/').pop()}`, await real(file));
});

describe('a chat', () => {
  it('remembers what was said and reads only what is new', async () => {
    const chat = await new Chat().start();
    expect(chat.events).toEqual(['REPL_STATS', 'REPL_READY']);
    expect(await chat.ask('My name is Tom')).toBe('Nice to meet you, Tom!');
    expect(await chat.ask('What is the capital of France?')).toBe('The capital of France is Paris.');
    expect(await chat.ask('What is my name?')).toBe('Your name is Tom.');
    expect(chat.events).toEqual(['REPL_STATS', 'REPL_READY']);
    // Even the largest count stays below 20, the start included. If a step read the whole
    // conversation again, the counts would grow with every question.
    expect(Math.max(...(await chat.read()))).toBeLessThan(20);

    expect(await chat.send('', 'REGEN')).toBe('Your name is Tom.');
    // The reply begins with the given words, and only what follows them is reported.
    expect(await chat.send('Your name', 'REGEN')).toBe(' is Tom.');
    // One token is read for each of the two repeats. The question, and the second time also the
    // words "Your name", are still in the context.
    expect((await chat.read()).slice(-2)).toEqual([1, 1]);
    // Another version of the last reply, and the next question.
    expect(await chat.send(`${SUFFIX}Who knows?${turn('What colour is snow?')}`, 'REGEN')).toBe('Snow is white.');
    await chat.close();
  });

  it('goes on where a reply was cut', async () => {
    const chat = await new Chat({ longestReply: 4 }).start();
    const pieces = [await chat.ask('Count to ten')];
    // An empty text without a mode adds no turn, so the model just writes on. The four pieces
    // together must be an unbroken stretch of the sentence, with nothing repeated or left out at
    // the cuts.
    for (let part = 0; part < 3; part++) pieces.push(await chat.send(''));
    expect('One, two, three, four, five, six, seven, eight, nine, ten.').toContain(pieces.join(''));
    expect(pieces.join('').length).toBeGreaterThan(20);
    await chat.close();
  });

  it('knows its past from the session file, also from a copy, and does without a damaged one', async () => {
    const sessionFile = '/caches/sessions/one';
    const questions = ['My name is Tom', 'Tell me a story', 'Write a poem'];
    const first = await new Chat({ sessionFile }).start();
    const replies: string[] = [];
    for (const question of questions) replies.push(await first.ask(question));
    await first.command('KILL');

    // The prompt holds the whole talk as text, so the chat can answer rightly even without a
    // usable session file. Only the count of tokens read shows which of the two was used.
    const prompt = reopened(OPTIONS.prompt, questions, replies);
    const open = async (name: string) => {
      const again = await new Chat({ prompt, sessionFile: `/caches/sessions/${name}` }).start();
      expect(await again.ask('What is my name?')).toBe('Your name is Tom.');
      await again.close();
      // The first count belongs to the start. Below 5 means that the past came from the file,
      // above 100 that it was read from the prompt.
      return (await again.read())[0];
    };
    // Opened at once, while the file is still being written.
    expect(await open('one')).toBeLessThan(5);
    for (const name of ['copy', 'short'])
      await copyFile(await real(sessionFile), await real(`/caches/sessions/${name}`));
    // Cut to 50,000 bytes, the state is no longer whole. The chat must read its prompt instead of
    // failing.
    await truncate(await real('/caches/sessions/short'), 50_000);
    expect(await open('copy')).toBeLessThan(5);
    expect(await open('short')).toBeGreaterThan(100);
  });

  it('leaves no state when nothing was said, and else the newest that have room', async () => {
    const folder = await real('/caches/sessions');
    await mkdir(folder, { recursive: true });
    for (const [name, age] of [
      ['older', 2],
      ['old', 1],
    ] as const) {
      await writeFile(`${folder}/${name}`, '');
      // Gives the file a length of 600 MB without writing that much. The two together claim 1.2
      // GB, which is more than may stay, while one of them still has room.
      await truncate(`${folder}/${name}`, 600_000_000);
      // These times are in seconds, so "older" is dated 2 seconds back and "old" 1 second. The
      // order decides which one has to go.
      await utimes(`${folder}/${name}`, Date.now() / 1000 - age, Date.now() / 1000 - age);
    }
    const opened = await new Chat({ sessionFile: '/caches/sessions/opened' }).start();
    await opened.command('KILL');
    const talk = await new Chat({ sessionFile: '/caches/sessions/talk' }).start();
    await talk.ask('Hello');
    await talk.close();
    // The old files may be cleared a little after the new session file is there, so this has to
    // wait.
    await vi.waitFor(async () => expect(await readdir(folder)).not.toContain('older'));
    const left = await readdir(folder);
    expect(left).toEqual(expect.arrayContaining(['old', 'talk']));
    expect(left).not.toContain('opened');
    // Otherwise this file would take room from the sessions of later tests.
    await rm(`${folder}/old`);
  });

  it('leaves no state when that was deleted during the talk, because it holds a deleted text', async () => {
    const sessionFile = '/caches/sessions/forgotten';
    const chat = await new Chat({ sessionFile }).start();
    await chat.ask('My name is Tom');
    const file = await real(sessionFile);
    // By this time others know whether it may hold a text.
    const { mtimeMs } = await stat(file);
    // Leaves a gap, so that a file written again after the next reply has a clearly later time.
    await pause(20);
    await chat.ask('Tell me a joke');
    // The state is saved after a reply, while the chat is still open. So the deletion below hits a
    // file that the chat has already written more than once.
    expect((await stat(file)).mtimeMs).toBeGreaterThan(mtimeMs);
    await rm(file, { force: true });
    // The open chat still has the name in its context; only the file is gone.
    expect(await chat.ask('What is my name?')).toBe('Your name is Tom.');
    await chat.command('KILL');
    // close() would wait for a session file that must not come. The word "closed" in the log tells
    // instead that the end is reached.
    await vi.waitFor(async () => expect(await readFile(await real(chat.options.logFile), 'utf8')).toContain('closed'));
    expect(await readdir(await real('/caches/sessions'))).not.toContain('forgotten');
  });

  it('keeps nothing of turns that were deleted, also when nothing else is said', async () => {
    const sessionFile = '/caches/sessions/shortened';
    const questions = ['What colour is snow?', 'Tell me a story', 'My name is Tom'];
    const first = await new Chat({ sessionFile }).start();
    const replies: string[] = [];
    for (const question of questions) replies.push(await first.ask(question));
    await first.close();
    const size = async () => (await stat(await real(sessionFile))).size;
    // The size with all three turns, against which the shortened state is measured.
    const whole = await size();

    // Only the first two questions are taken. The replies are looked up by the place of the
    // question, so the third reply falls away too.
    const prompt = reopened(OPTIONS.prompt, questions.slice(0, 2), replies);
    const read: (number | undefined)[] = [];
    // The second round opens the file that the first one has shortened, which shows that it is
    // still of use.
    for (let opened = 0; opened < 2; opened++) {
      const again = await new Chat({ prompt, sessionFile }).start();
      // If the process is killed now, the next start needn't read everything.
      expect(await size()).toBeGreaterThan(0);
      await again.command('KILL');
      // Nothing was said in this chat, yet closing it must write the state anew without the
      // deleted turn.
      await vi.waitFor(async () => expect(await size()).toBeLessThan(whole));
      read.push((await again.read())[0]);
    }
    expect(Math.max(...read.map(Number))).toBeLessThan(5);
  });

  it('shares the start with other chats of its character', async () => {
    // Thirty sentences make a start of more than 150 tokens, so a start that was read is easy to
    // tell from one that was shared.
    const character = { ...system('You live by the sea. '.repeat(30)), promptCacheFile: '/caches/prompts/character' };
    const first = await new Chat(character).start();
    // The shared file comes some time after the chat is ready. The first chat stays open until it
    // is there, as the second could share nothing without it.
    while (!(await stat(await real(character.promptCacheFile)).catch(() => null))) await pause(50);
    await first.close();
    const second = await new Chat(character).start();
    // The first chat reads the whole start itself, the second nothing at all.
    expect([(await first.read())[0], (await second.read())[0]]).toEqual([expect.toSatisfy((n) => n > 150), 0]);
    await second.close();
  });

  it('shares nothing of what was said, even if that was said at once', async () => {
    const character = { ...system('You live in a wood. '.repeat(30)), promptCacheFile: '/caches/prompts/quick' };
    const sessionFile = '/caches/sessions/quick';
    // Counts the tokens stored in a state file. Latin-1 makes one character of each byte, so the
    // search works although the rest of the file isn't text. The tokens are base64 of 4-byte
    // numbers: 400 decoded bytes make 100 tokens. A file without them counts as 0.
    const kept = async (path: string) => {
      const [, tokens = ''] = /"tokens":"([^"]*)"/.exec((await readFile(await real(path))).toString('latin1')) ?? [];
      return Buffer.from(tokens, 'base64').length / Uint32Array.BYTES_PER_ELEMENT;
    };
    const first = await new Chat({ ...character, sessionFile }).start();
    await first.ask('My name is Leo');
    await pause(1500);
    await first.close();
    await vi.waitFor(async () => stat(await real(character.promptCacheFile)));
    const [start = 0] = await first.read();
    // The shared file must hold exactly as many tokens as the start, although a question came
    // right after it. The session file holds the talk as well, so it has over 10 more.
    expect([await kept(character.promptCacheFile), await kept(sessionFile)]).toEqual([
      start,
      expect.toSatisfy((count) => count > start + 10),
    ]);
    const second = await new Chat(character).start();
    expect((await second.read())[0]).toBe(0);
    await second.close();
  });

  it('notices that another file has taken the name of its model', async () => {
    const model = '/documents/changed.gguf';
    const character = {
      ...system('You live by the sea. '.repeat(30)),
      model,
      promptCacheFile: '/caches/prompts/other',
    };
    await copyFile(await real(MODEL), await real(model));
    const first = await new Chat(character).start();
    while (!(await stat(await real(character.promptCacheFile)).catch(() => null))) await pause(50);
    await first.close();
    // Only the file's time changes, its content stays the same. That alone must make the saved
    // start useless, so the second chat reads all of it again.
    await utimes(await real(model), 1, 1);
    const second = await new Chat(character).start();
    expect((await second.read())[0]).toBeGreaterThan(150);
    await second.close();
    await writeFile(await real(model), 'No model');
    // A model that was used under this path before doesn't help once the file there is no model
    // any more.
    expect((await new Chat(character).start()).events).toEqual(['REPL_ERROR']);
  });

  it('loses its oldest turns when the context is full, without reading the rest again', async () => {
    const options = { contextSize: 256, sessionFile: '/caches/sessions/full' };
    const chat = await new Chat(options).start();
    const cycle = ['Tell me a joke', 'What colour is snow?', 'My name is Leo', 'What is my name?', 'Hello'];
    // The five questions come round four times. Number 18 is cycle[18 % 5 = 3], "What is my
    // name?", and number 17 is "My name is Leo", so the answer checked below depends on a turn
    // that must not be lost.
    const questions = Array.from({ length: 20 }, (_, index) => cycle[index % cycle.length] as string);
    const replies: string[] = [];
    for (const question of questions) replies.push(await chat.ask(question));
    expect(replies[18]).toBe('Your name is Leo.');
    expect(Math.max(...(await chat.read()))).toBeLessThan(20);
    await chat.close();

    // This prompt lists all twenty turns, also those that the first chat had to drop. The saved
    // state must still be recognized as its end, or the first count would be far higher.
    const again = await new Chat({ ...options, prompt: reopened(OPTIONS.prompt, questions, replies) }).start();
    expect(await again.ask('What is my name?')).toBe('Your name is Leo.');
    expect(Math.max(...(await again.read()))).toBeLessThan(20);
    await again.close();

    // Here the start alone is too long. There are no old turns to drop, so the chat can't open and
    // must say what would help.
    const tooLong = await new Chat({ ...options, ...system('You are kind. '.repeat(100)) }).start();
    expect(tooLong.events).toEqual(['REPL_ERROR']);
    expect(tooLong.error).toContain('larger context');
  });

  it('takes a text only whole if it must fit, and goes on without it', async () => {
    const chat = await new Chat({ contextSize: 256 }).start();
    expect(await chat.ask('My name is Tom')).toBe('Nice to meet you, Tom!');
    // Calls the port directly, because a refused text rejects and until() would pass that on
    // before any event. The last argument asks for the text to be taken whole or not at all.
    const send = (text: string) => phone.LlamaCpp.repl_send_msg(turn(text), 0, null, null, null, chat.run, true);
    const words = 'you are a kind friend who lives in a small house by the sea ';
    const refusal = await send(words.repeat(100)).catch(({ message }) => message);
    // The refusal tells what share would have fitted. Of 100 repeats, "Only 15 %" means 15
    // repeats. If the message has another form, this is NaN and the next check fails.
    const fits = Number(/^Only (\S+) %/.exec(refusal)?.[1]);
    expect(fits).toBeGreaterThan(5);
    expect(fits).toBeLessThan(20);
    // One repeat too many gives a share just below the whole: with 15 that fit, 15 of 16 are about
    // 94 %. For 6 to 19 repeats the share lies between 86 % and 95 %.
    await expect(send(words.repeat(fits + 1))).rejects.toThrow(/^Only [89]\d/);
    expect(await chat.ask('What is my name?')).toBe('Your name is Tom.');
    await chat.close();
  });

  it('knows the question of a reply that is longer than the context, also when it opens again', async () => {
    const options = { contextSize: 256, longestReply: 600 };
    const question = 'What is the capital of France?';
    const chat = await new Chat(options).start();
    await chat.ask('Tell me a joke');
    // Up to 600 tokens are allowed in a context of 256, so the reply pushes out what stands before
    // it. The question must be known all the same when the reply is asked for again.
    const long = await chat.ask(question, ENDLESS);
    expect(await chat.send('', 'REGEN')).toBe('The capital of France is Paris.');
    // The app sends the whole reply that is to be continued.
    await chat.send(long, 'REGEN');
    expect(await chat.send('', 'REGEN')).toBe('The capital of France is Paris.');
    await chat.close();

    // Opened with a prompt whose last reply alone fills the context, the chat must still find the
    // question before it.
    const again = await new Chat({ ...options, prompt: reopened(OPTIONS.prompt, [question], [long]) }).start();
    expect(await again.send('', 'REGEN')).toBe('The capital of France is Paris.');
    await again.close();
  });

  it('answers a question anew with something added to it', async () => {
    const chat = await new Chat().start();
    await chat.ask('My name is Tom');
    await chat.ask('Hello');
    // STOP has to come first, since the turn only opens a new question and closes nothing before
    // it.
    const added = `${STOP}${turn('What is my name?')}`;
    expect(await chat.send(added, 'ASK_MORE')).toBe('Your name is Tom.');
    // The added text now belongs to the question, so a repeat must answer it as well.
    expect(await chat.send('', 'REGEN')).toBe('Your name is Tom.');
    await chat.close();
  });

  // The time is the point, and others may need the machine just then.
  it('stops at once, while it writes and while it reads', { retry: 5 }, async () => {
    const chat = await new Chat({ longestReply: 0 }).start();
    const long = 'you are a kind friend who lives in a small house by the sea '.repeat(100);
    // The first case is stopped while it writes, the second while it reads a long text. They are
    // functions so that the second begins only when the first has ended.
    for (const begin of [() => chat.ask('Hello', ENDLESS), () => chat.ask(long)]) {
      const reply = begin();
      await pause(15);
      const told = performance.now();
      await chat.command('STOP');
      await reply;
      expect(performance.now() - told).toBeLessThan(500);
      expect(chat.events).toEqual(['REPL_STATS', 'REPL_READY']);
    }
    // The long text has 1400 words. Fewer than 1000 tokens read means that the reading broke off
    // on the way.
    expect((await chat.read()).at(-1)).toBeLessThan(1000);
    await chat.close();
  });

  it('keeps to a grammar, and survives a broken one', async () => {
    const chat = await new Chat().start();
    const line = 'root ::= "[" line "]" # a narrator\n\nline ::= [^\\r\\n\\x0b\\x0c\\x85\\u2028\\u2029\\]]{3,9} "\n"';
    expect(await chat.ask('Hello', line)).toMatch(/^\[[^\r\n\]]{3,9}\n]$/);
    expect(await chat.ask('What colour is the sky?', 'root ::= "{" ("green" | "blue") "}"')).toMatch(
      /^\{(green|blue)}$/,
    );

    for (const [properties, reply] of [
      [{}, '<tool>{}</tool>'],
      [{ query: { enum: ['a "cat"'] } }, '<tool>{"query":"a \\"cat\\""}</tool>'],
      [{ query: { type: 'string', maxLength: 0 } }, '<tool>{"query":""}</tool>'],
    ] as const) {
      const schema = JSON.stringify({ type: 'object', required: Object.keys(properties), properties });
      // The converted schema brings a root rule of its own. It gets another name, so that the root
      // below can put the tags around it.
      const grammar = (await phone.LlamaCpp.json_schema_to_grammar(schema)).replaceAll('root ::= ', 'argsjson ::= ');
      const answer = await chat.ask('Hello', `root ::= "<tool>" argsjson "</tool>"\n${grammar} \n`);
      // The grammar may allow a space after the colon, which makes no difference to the JSON, so
      // it is taken out before the comparison.
      expect(answer.replace(': ', ':')).toBe(reply);
    }

    // A grammar that can't be read is left aside, and the question gets its usual answer.
    expect(await chat.ask('What colour is snow?', 'root ::= [broken')).toBe('Snow is white.');
    await chat.close();
  });

  it('answers with every way of choosing words', async () => {
    // Each way changes only a few options and takes the rest from OPTIONS. The last one is about
    // how the context is stored and reached, not about the choice of words.
    const ways: Partial<ReplOptions>[] = [
      { temperature: 0.3, dynamicTemperatureRange: 0.2, dryMultiplier: 0.8, repetitionPenalty: 1.03 },
      { temperature: 0.3, mirostatMode: 2 },
      { groupAttentionFactor: 4, groupAttentionWidth: 512, kvCacheType: 'q8_0' },
    ];
    for (const way of ways) {
      const chat = await new Chat(way).start();
      expect(await chat.ask('What is the capital of France?')).toBe('The capital of France is Paris.');
      await chat.close();
    }
  });
});

/** The test model with a control token in place of a word of the same length. */
async function withControlToken(word: string, token: string): Promise<string> {
  const file = await readFile('tests/fixtures/tiny-chat.gguf');
  const { tokenizer } = (await readGgufFileInfo('tests/fixtures/tiny-chat.gguf')).metadata;
  const place = tokenizer.ggml.tokens.indexOf(word);
  // In a GGUF file a text stands behind its length, 8 bytes with the lowest first. Searching for
  // both finds this token and not a longer one that contains it. Only the first byte is filled, so
  // the word must be shorter than 256 bytes.
  const length = Buffer.from([Buffer.byteLength(word), 0, 0, 0, 0, 0, 0, 0]);
  // Writes over the word in place. "▁Paris" takes 3 + 5 = 8 bytes, as many as "[/THINK]", so
  // nothing behind it moves and the length stays right.
  file.write(token, file.indexOf(Buffer.concat([length, Buffer.from(word)])) + length.length);
  // The three values behind the key take 4 + 4 + 8 = 16 bytes, and each token's kind takes 4 more.
  // The kind of token 10 therefore stands 16 + 40 bytes behind the key.
  const kinds = 'tokenizer.ggml.token_type';
  // Behind the key stand the kind of the value, that of its items, and their number.
  file.writeInt32LE(Kind.control, file.indexOf(kinds) + kinds.length + 16 + 4 * place);
  const path = '/documents/control.gguf';
  await writeFile(await real(path), file);
  return path;
}

it('spells control tokens, such as those around reasoning, but not the one that ends the reply', async () => {
  const model = await withControlToken('▁Paris', '[/THINK]');
  const question = 'What is the capital of France?';
  const chat = await new Chat({ model }).start();
  expect(await chat.ask(question)).toBe('The capital of France is[/THINK].');
  await chat.close();
  const stopped = await new Chat({ model, stopString: '[/THINK]' }).start();
  // As the stop string, the token itself is left out, and so is the full stop that came after it
  // in the first chat.
  expect(await stopped.ask(question)).toBe('The capital of France is');
  await stopped.close();
});

it('answers at once with a context longer than any memory', async () => {
  // No device can hold so many tokens, so the chat must get by with a smaller context instead of
  // failing.
  const chat = await new Chat({ contextSize: 999_999_999_999 }).start();
  expect(await chat.ask('Hello')).toBe('Hello! How are you today?');
  await chat.close();
}, 10_000);

/**
 * A Linux tool that changes the limits of a running process. Where it is missing, the test is
 * skipped.
 */
const LIMITER = '/usr/bin/prlimit';
it.runIf(existsSync(LIMITER))('says that memory is short, not that the model is bad', async () => {
  const model = '/documents/long.gguf';
  const file = await readFile('tests/fixtures/tiny-chat.gguf');
  // Behind the key stands the kind of the value. This context needs 1.6 GB.
  const key = 'context_length';
  const contextSize = 2 ** 21;
  file.writeUInt32LE(contextSize, file.indexOf(key) + key.length + 4);
  await writeFile(await real(model), file);
  // Opening and closing a chat leaves a running process behind, which the next chat uses. It has
  // to exist before its memory can be limited.
  await (await new Chat().start()).close();
  const [id] = device.context.modelProcesses;
  const [, size] = /VmSize:\s+(\d+)/.exec(await readFile(`/proc/${id}/status`, 'utf8')) ?? [];
  // VmSize is given in kB, hence the 1024. The process may grow by 300 MB, which is too little for
  // the 1.6 GB of the long context.
  execFileSync(LIMITER, ['--pid', String(id), `--as=${Number(size) * 1024 + 300_000_000}`]);
  expect((await new Chat({ model, contextSize }).start()).error).toBe('std::bad_alloc');
  // The limit would stay with this process and spoil later tests. It is ended, and the set must be
  // empty before anyone starts a new one.
  process.kill(Number(id), 'SIGKILL');
  await vi.waitFor(() => expect(device.context.modelProcesses.size).toBe(0));
});

it('says in plain words why a model can not be used, and harms no other chat', async () => {
  // Stays open during all the failures below and must still answer at the end.
  const other = await new Chat().start();
  const whole = await readFile('tests/fixtures/tiny-chat.gguf');
  await writeFile(await real('/documents/text.gguf'), 'Hello');
  await writeFile(await real('/documents/odd.gguf'), 'GGUF model, and a text that says nothing of one');
  await writeFile(await real('/documents/half.gguf'), whole.subarray(0, whole.length / 2));
  await writeFile(await real('/documents/almost.gguf'), whole.subarray(0, -1000));
  // Keeps the mark "GGUF" and the version, 4 bytes each, and has nothing but zeros after them.
  await writeFile(await real('/documents/hollow.gguf'), Buffer.concat([whole.subarray(0, 8), Buffer.alloc(5000)]));
  await writeFile(await real('/documents/gap.gguf'), Buffer.concat([whole.subarray(0, 9000), Buffer.alloc(500_000)]));
  // Far more entries and dimensions than the file has room for.
  const endless = Buffer.from(whole);
  // Behind the key come 4 bytes for the kind and 4 for that of the items, so the number of items
  // stands 8 further on.
  endless.writeUInt32LE(2 ** 30, whole.indexOf('tokenizer.ggml.token_type') + 'tokenizer.ggml.token_type'.length + 8);
  await writeFile(await real('/documents/endless.gguf'), endless);
  const deep = Buffer.from(whole);
  // Right behind a tensor's name stands the number of its dimensions.
  deep.writeUInt32LE(2 ** 31, whole.indexOf('token_embd.weight') + 'token_embd.weight'.length);
  await writeFile(await real('/documents/deep.gguf'), deep);
  const kind = { 'general.architecture': { type: 'string', value: 'llama' } } as const;
  writeGguf(await real('/documents/old.gguf'), { ...kind, 'general.file_type': { type: 'uint32', value: 33 } }, []);
  writeGguf(await real('/documents/new.gguf'), { 'general.architecture': { type: 'string', value: 'unheard' } }, []);
  // Here the name matters more than the content: the reason must come from "of-00003", not from
  // the missing half.
  await writeFile(await real('/documents/part-00001-of-00003.gguf'), whole.subarray(0, whole.length / 2));
  // The keys are names of files in the documents folder. "none" was never written, so it stands
  // for a missing file.
  const reasons = {
    'part-00001-of-00003': 'it consists of 3 files',
    none: 'does not exist',
    text: 'no GGUF file',
    odd: 'completely',
    half: 'completely',
    almost: 'completely',
    hollow: 'completely',
    gap: 'completely',
    endless: 'completely',
    deep: 'completely',
    old: 'Q4_0_4_4',
    new: '"unheard"',
  };
  for (const [name, reason] of Object.entries(reasons)) {
    const chat = await new Chat({ model: `/documents/${name}.gguf` }).start();
    expect(chat.events).toEqual(['REPL_ERROR']);
    expect(chat.error).toMatch(/^failed to initialize llama model: /);
    expect(chat.error).toContain(reason);
  }
  expect(await other.ask('Hello')).toBe('Hello! How are you today?');
  await other.close();
});

it('shares a model that another chat still holds, though its file is gone', async () => {
  const model = '/documents/gone.gguf';
  await copyFile(await real(MODEL), await real(model));
  const first = await new Chat({ model }).start();
  // The first chat keeps the model loaded. The second must find it there by its path, as there is
  // no file left to read.
  await phone.files.delete(model);
  const second = await new Chat({ model }).start();
  expect([second.error, await second.ask('Hello')]).toEqual(['', 'Hello! How are you today?']);
  await Promise.all([first.close(), second.close()]);
});

describe('one text', () => {
  // Writes one text without a chat. The stop string is "to the", which the joke reaches in the
  // middle and the other answers don't contain.
  const infer = (question: string, run: string, grammar?: string, model = MODEL) => {
    const prompt = `<|im_start|>user\n${question}${SUFFIX}`;
    const files = ['/caches/prompts/infer', '/caches/logs/infer.log'] as const;
    return phone.LlamaCpp.infer(model, ...files, prompt, 'to the', grammar, 512, 0.2, 0, 0.2, 0, 1024, -1, run);
  };

  it('is written beside a chat and others, up to its stop string', async () => {
    const chat = await new Chat().start();
    let pieces = '';
    const stop = phone.LlamaCpp.on('INFER_MSG', (piece, { run }) => {
      if (run === 'joke') pieces += piece;
    });
    // All three start together, so their pieces come mixed. Each must still get only its own text.
    const [joke, capital, greeting] = await Promise.all([
      infer('Tell me a joke', 'joke'),
      infer('What is the capital of Italy?', 'capital'),
      chat.ask('Hello'),
    ]);
    stop();
    expect(joke).toBe('Why did the model cross the road? To get ');
    // The pieces must not show the beginning of the stop string either, though it may come in
    // several parts.
    expect(pieces).toBe(joke);
    expect([capital, greeting]).toEqual(['The capital of Italy is Rome.', 'Hello! How are you today?']);
    await chat.close();
  });

  it('fails when it is stopped, also while its model loads', async () => {
    const stop = () => phone.LlamaCpp.repl_send_msg('STOP_INFER', 1);
    // Asks for the stop at the first piece, when the text is surely being written. The listener
    // has to go afterwards, or it would also stop the texts below.
    const forget = phone.LlamaCpp.on('INFER_MSG', stop);
    await expect(infer('Hello', 'endless', ENDLESS)).rejects.toThrow('stopped');
    forget();

    // This also hears the pieces of the other text, but the stop names the run "mine", so the
    // other one is written to its end.
    const stopOwn = phone.LlamaCpp.on('INFER_MSG', () =>
      phone.LlamaCpp.repl_send_msg('STOP', 1, null, null, null, 'mine'),
    );
    const other = infer('What is the capital of Italy?', 'other');
    await expect(infer('Hello', 'mine', ENDLESS)).rejects.toThrow('stopped');
    expect(await other).toBe('The capital of Italy is Rome.');
    stopOwn();

    // The model under its usual name may be in memory already. A copy under a new name has to be
    // loaded first, which gives the stop something to interrupt.
    const unloaded = '/documents/unloaded.gguf';
    await copyFile(await real(MODEL), await real(unloaded));
    // Nothing reports when the loading begins, so the stop is sent every millisecond until one of
    // them hits it.
    const stopping = setInterval(stop, 1);
    await expect(infer('Hello', 'early', undefined, unloaded)).rejects.toThrow('stopped');
    clearInterval(stopping);
  });
});

it('tells how a model file lays out a conversation', async () => {
  expect(await phone.LlamaCpp.chatTemplateOf(MODEL)).toContain('<|im_start|>assistant');
  expect(await phone.LlamaCpp.contextLengthOf(MODEL)).toBeGreaterThan(100);
  const file = await readFile(await real(MODEL));
  // As long as the words that they stand for.
  file.write("{{ eos_token }}'", file.indexOf('{% for message in'));
  const path = '/documents/template.gguf';
  await writeFile(await real(path), file);
  const { tokenizer } = (await readGgufFileInfo(await real(path), { sourceType: 'filesystem' })).metadata;
  const end = tokenizer.ggml.tokens[tokenizer.ggml.eos_token_id ?? -1];
  // The name eos_token must be replaced by the text of the token that the file gives for it.
  expect(await phone.LlamaCpp.chatTemplateOf(path)).toMatch(`{{ ${end} }}`);
  // With only 2000 bytes left the file breaks off early, and the call must fail rather than give
  // half an answer.
  await writeFile(await real(path), file.subarray(0, 2000));
  await expect(phone.LlamaCpp.chatTemplateOf(path)).rejects.toThrow();
});

it('describes pictures, also within a chat', async () => {
  const image = '/documents/red.webp';
  const red = { width: 64, height: 64, channels: 3, background: '#ff0000' } as const;
  await sharp({ create: red })
    .webp({ lossless: true })
    .toFile(await real(image));
  expect(await phone.LlamaCpp.describe_img(MODEL, image, SIGHT)).toBe('I see the colour red.');

  const chat = await new Chat({ visionModel: SIGHT }).start();
  await chat.ask('What do you see?');
  await chat.send(turn('What do you see?'), null, '', image);
  // The counts are those of the start, the question alone and the same question with the picture.
  // Since the words are equal, the extra tokens come from the picture.
  const [, without = 0, withPicture = 0] = await chat.read();
  expect(withPicture).toBeGreaterThan(without + 8);
  await chat.close();
});

// Linux ends a process with SIGKILL when memory runs out, so this signal is reported as lack of
// memory. Any other end counts as unexpected.
it.each([
  ['SIGKILL', /^std::bad_alloc$/],
  ['SIGABRT', /has stopped unexpectedly/],
] as const)('reports a process that was ended from outside by %s, and starts anew', async (signal, report) => {
  const chat = await new Chat({ longestReply: 0 }).start();
  const reply = chat.ask('Hello', ENDLESS);
  // Gives the endless reply time to begin, so that the signal hits a process at work.
  await pause(50);
  for (const id of device.context.modelProcesses) process.kill(id, signal);
  await reply;
  expect(chat.events).toEqual(['REPL_ERROR']);
  expect(chat.error).toMatch(report);
  expect(device.context.modelProcesses.size).toBe(0);
  // The chat was lost with its process. The call itself must reject, because no event would come
  // to settle the step.
  await expect(chat.ask('Hello')).rejects.toThrow('Open the chat again');
  const next = await new Chat().start();
  expect(await next.ask('Hello')).toBe('Hello! How are you today?');
  await next.close();
});

it('starts a chat although another one was closed at its own start', async () => {
  for (let round = 0; round < 3; round++) {
    const hasty = new Chat();
    // Calls the port instead of start(), which would wait until the chat is ready. The KILL is
    // meant to come before that.
    await phone.LlamaCpp.repl_start(hasty.options, hasty.run);
    await hasty.command('KILL');
    await (await new Chat().start()).close();
  }
});

it('ends only the chat that is meant', async () => {
  const [first, second] = [await new Chat().start(), await new Chat().start()];
  await first.command('KILL');
  // The same wish sent as an ordinary text, to a chat that is already closed. It must not reach
  // the second one.
  await phone.LlamaCpp.repl_send_msg('###KILL###', 0, null, null, null, first.run);
  expect(await second.ask('Hello')).toBe('Hello! How are you today?');
  // When the page goes away, the chat that is still open ends too.
  device.page.detach();
  await expect(second.ask('Hello')).rejects.toThrow();
});

it('runs in the background when it may, and says so while it works', async () => {
  const { LlamaCpp, control } = phone;
  const shown = async () => (await control.shownNotices()).map(({ channelId }) => channelId);
  await control.permission('appearOnTop', false);
  // Without the permission to appear on top nothing starts, and the message must be exactly this
  // word.
  await expect(LlamaCpp.startReplWidget(OPTIONS, 'background')).rejects.toThrow(/^MISSING_PERMISSION$/);
  await control.permission('appearOnTop', true);

  // Listens before the start, so the event can't be missed.
  const ready = new Promise((resolve) => LlamaCpp.on('REPL_READY', resolve));
  await LlamaCpp.startReplWidget(OPTIONS, 'background');
  // The notice is there while the model loads and must be gone once the chat is ready and idle.
  expect(await shown()).toEqual(['veyra-taskmgr']);
  await ready;
  expect(await shown()).toEqual([]);
  // No reply follows.
  await LlamaCpp.repl_send_msg('Edited', 0, null, 'REPLACE', null, 'background', true);
  expect(await shown()).toEqual([]);
  await LlamaCpp.killReplWidget();
  await expect(LlamaCpp.repl_send_msg('Hello', 0, null, null, null, 'background')).rejects.toThrow();

  // Nobody would store its replies, and the tasks would wait for its end.
  await LlamaCpp.startReplWidget(OPTIONS, 'left');
  device.page.detach();
  await expect(LlamaCpp.repl_send_msg('Hello', 0, null, null, null, 'left')).rejects.toThrow();
});

it('names what it can not run', async () => {
  // The message has to name the devices that were asked for.
  await expect(phone.LlamaCpp.llamaBackendInit('HTP0,HTP1', true, false)).rejects.toThrow('HTP0,HTP1');
  // Both engines refuse at the start and point to the kind of model that does work here.
  await expect(phone.Executorch.repl_start(MODEL, MODEL, 'gemma', '', 0)).rejects.toThrow(/\.pte.*GGUF/);
  await expect(phone.LiteRtLm.repl_start(MODEL, '', [], 1, 1, 40)).rejects.toThrow(/\.litertlm.*GGUF/);
});
