import { basename, dirname, join } from 'node:path';
import { recentErrors } from './backend.ts';
import { Conversation, type Reply } from './Conversation.ts';
import { describePicture } from './describePicture.ts';
import { Log } from './log.ts';
import { ModelTokenizer } from './ModelTokenizer.ts';
import { isMemoryFailure, stretchOf } from './modelFile.ts';
import { acquireModel, identifyModel } from './models.ts';
import { planStart } from './planStart.ts';
import { holdsQuestion } from './promptLayout.ts';
import { type ChatOptions, type Command, OUT_OF_MEMORY, type Report } from './protocol.ts';
import {
  announceState,
  fingerprint,
  isStateWanted,
  markAsUsed,
  readStoredState,
  type StoredState,
} from './stateFile.ts';
import { takeInput } from './takeInput.ts';

interface Input extends Extract<Command, { kind: 'input' }> {
  /** Aborts the work on this input. */
  working: AbortController;
}

/** The prompt cache is written after this time, or before the first answer. */
const QUIET_MS = 1_000;
/** In the progress, loading comes first and reading the start prompt second. */
const LOADING_SHARE = 0.5;

/** One chat with a model: it reads a start prompt, then answers until it is closed. */
export class ChatLoop {
  private readonly log: Log;
  private readonly closing = new AbortController();
  /** Aborts the current reading or writing. */
  working = new AbortController();
  private readonly inputs: Input[] = [];
  private wake = () => {};
  private readonly stretch: number;
  private fingerprint = '';
  private isCacheDue = false;
  /** Whether something was said. The state of an empty chat isn't saved. */
  private isTalk: boolean;
  private lastProgress = '';

  constructor(
    private readonly options: ChatOptions,
    private readonly report: (...report: Report) => void,
    private readonly onProcess: (id: number, runs: boolean) => void,
  ) {
    this.stretch = stretchOf(options.groupAttentionFactor, options.groupAttentionWidth);
    this.isTalk = holdsQuestion(options.prompt, options.systemPrompt, options);
    this.log = new Log([options.logFile, join(dirname(options.logFile), 'last_repl.log')]);
  }

  tell(command: Command): void {
    if (command.kind === 'close') this.closing.abort();
    if (command.kind === 'input') this.inputs.push({ ...command, working: new AbortController() });
    else for (const { working } of [this, ...this.inputs]) working.abort();
    this.wake();
  }

  /** Resolves when the chat is closed and its memory is free. */
  async run(): Promise<void> {
    try {
      await this.runWithModel();
      this.log.write('closed');
    } catch (error) {
      if (this.closing.signal.aborted) return;
      // The next failure has its own.
      const said = recentErrors.splice(0).join('\n');
      this.log.write(`failed: ${textOf(error)}\n${said}`);
      throw isMemoryFailure(error) || isMemoryFailure(said) ? new Error(OUT_OF_MEMORY) : error;
    } finally {
      await this.log.written();
    }
  }

  private async runWithModel(): Promise<void> {
    const { options } = this;
    this.log.write(`loading ${basename(options.model)}, context ${options.contextSize}, batch ${options.batchSize}`);
    const choice = {
      ...(await identifyModel(options.model)),
      devices: options.devices,
      gpuLayers: options.gpuLayers,
      memoryMapping: !options.noMemoryMapping,
      stretch: this.stretch,
    };
    this.fingerprint = fingerprint(choice, [options.kvCacheType, options.flashAttention, this.stretch]);
    const { model, release } = await acquireModel(choice, this.closing.signal, (fraction) =>
      this.progress(fraction * LOADING_SHARE),
    );
    try {
      const conversation = await Conversation.open(model, { ...options, stretch: this.stretch });
      try {
        const tokenizer = new ModelTokenizer(model);
        // Reading its session file, a chat that was closed already would wait for its own end.
        this.closing.signal.throwIfAborted();
        await this.start(conversation, tokenizer);
        for (let input = await this.next(conversation); input; input = await this.next(conversation)) {
          await this.answer(conversation, tokenizer, input);
        }
        const { sessionFile } = options;
        if (this.isTalk && conversation.hasChanged && (await isStateWanted(sessionFile))) {
          await this.save(conversation, sessionFile, true);
        }
      } finally {
        await conversation.close();
      }
    } finally {
      release();
    }
  }

  private async start(conversation: Conversation, tokenizer: ModelTokenizer): Promise<void> {
    const { options } = this;
    const files = [options.sessionFile, options.promptCacheFile];
    const states = await Promise.all(files.map((file) => readStoredState(file, this.fingerprint)));
    if (this.isTalk) await this.beginTalk();
    const [talk, cache] = states;
    const usable = states.filter((state) => state !== undefined);
    const plan = planStart(tokenizer, options, conversation.room, usable);
    const began = performance.now();
    const knownOf = (state?: StoredState) => (state && plan.known[usable.indexOf(state)]) ?? 0;
    if (plan.state && (await conversation.load(plan.state))) await conversation.forget(plan.gap);
    // What it holds beyond the chat may have been deleted. Turns for which there is no room any more don't count.
    const outgrown = plan.state === talk ? plan.gap.end - plan.gap.start : 0;
    if (!talk || knownOf(talk) + outgrown < talk.tokens.length) conversation.hasChanged = true;
    conversation.transcript = plan.transcript;
    await conversation.makeRoom();
    const read = await conversation.read(this.working.signal, (fraction) =>
      this.progress(LOADING_SHARE + fraction * (1 - LOADING_SHARE)),
    );
    // Other chats share the cache, and it outlives this one. So it holds only how chats begin, and nothing that was said.
    this.isCacheDue = !this.isTalk && read > 0 && knownOf(cache) < plan.transcript.systemLength;
    this.progress(1);
    this.finish(conversation, { text: '', read, readingMs: performance.now() - began, written: 0, writingMs: 0 });
  }

  private async beginTalk(): Promise<void> {
    this.isTalk = true;
    const { sessionFile } = this.options;
    if (sessionFile) await announceState(sessionFile);
  }

  private async answer(conversation: Conversation, tokenizer: ModelTokenizer, input: Input): Promise<void> {
    const { options } = this;
    const { mode } = input;
    if (input.mustFit && !this.takes(conversation, tokenizer, input)) return;
    if (mode === 'REPLACE') {
      takeInput(conversation.transcript, tokenizer, options, input.text, mode);
      conversation.hasChanged = true;
      return;
    }
    let reply: Reply | undefined;
    await (this.isTalk ? markAsUsed(options.sessionFile) : this.beginTalk());
    try {
      let { text } = input;
      try {
        if (input.image) text = await this.withPicture(text, input.image);
      } finally {
        // The message stays in the transcript, so that a failed reply can be requested again.
        takeInput(conversation.transcript, tokenizer, options, text, mode);
      }
      reply = await conversation.write({
        sampler: options,
        stopString: options.stopString,
        grammar: input.grammar,
        limit: options.longestReply,
        signal: this.working.signal,
        onPiece: (piece) => this.report('REPL_MSG', piece),
        onProgress: (fraction) => this.progress(fraction),
      });
    } catch (error) {
      if (!this.working.signal.aborted) {
        this.log.write(`reply failed: ${textOf(error)}`);
        this.report('REPL_ERROR', isMemoryFailure(error) ? OUT_OF_MEMORY : textOf(error));
      }
    }
    this.finish(conversation, reply);
  }

  /** Whether the text fits. Otherwise the transcript stays without it. */
  private takes({ transcript, room }: Conversation, tokenizer: ModelTokenizer, { text, mode }: Input): boolean {
    const longer = transcript.copy();
    takeInput(longer, tokenizer, this.options, text, mode);
    const share = longer.questionThatFits(room);
    this.report('TAKEN', share);
    return share >= 1;
  }

  /** Inserts a description of the picture before the user's text. */
  private async withPicture(text: string, image: string): Promise<string> {
    const { model, visionModel: projector, inputPrefix } = this.options;
    if (!projector) return text;
    const shown = await describePicture({ model, image, projector }, this.onProcess, this.working.signal);
    const at = inputPrefix && text.includes(inputPrefix) ? text.indexOf(inputPrefix) + inputPrefix.length : 0;
    return `${text.slice(0, at)}(Shows an image: ${shown})\n${text.slice(at)}`;
  }

  /** The next input; undefined once the chat is closed. */
  private async next(conversation: Conversation): Promise<Input | undefined> {
    let saving: Promise<void> | undefined;
    const save = () => {
      saving ??= this.save(conversation, this.options.promptCacheFile, false);
    };
    const quiet = this.isCacheDue ? setTimeout(save, QUIET_MS) : undefined;
    while (!this.inputs.length && !this.closing.signal.aborted) {
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
    clearTimeout(quiet);
    const input = this.closing.signal.aborted ? undefined : this.inputs.shift();
    if (input && this.isCacheDue) save();
    await saving;
    this.isCacheDue = false;
    this.working = input?.working ?? this.working;
    return input;
  }

  private async save(conversation: Conversation, file: string, mustExist: boolean): Promise<void> {
    if (!file) return;
    try {
      await conversation.save(file, this.fingerprint, this.options.workFolder, mustExist);
    } catch (error) {
      // The next start only takes longer, because it reads the text again.
      this.log.write(`could not write ${basename(file)}: ${textOf(error)}`);
    }
  }

  private finish(conversation: Conversation, reply?: Reply): void {
    const usage = `context usage: ${conversation.usage.toFixed(1)}`;
    const speeds = reply
      ? [speed('prefill', reply.read, reply.readingMs), speed('decode', reply.written, reply.writingMs)]
      : [];
    const stats = [...speeds, usage].filter(Boolean).join(';');
    this.log.write(`read ${reply?.read ?? 0} tokens, wrote ${reply?.written ?? 0}; ${stats}`);
    this.report('REPL_STATS', stats);
    this.report('REPL_READY', undefined);
  }

  private progress(fraction: number): void {
    const text = fraction.toFixed(2);
    if (text !== this.lastProgress) this.report('REPL_PROGRESS', text);
    this.lastProgress = text;
  }
}

const speed = (name: string, tokens: number, ms: number) =>
  tokens && ms ? `${name}: ${((tokens / ms) * 1000).toFixed(2)}` : '';

const textOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
