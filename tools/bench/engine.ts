import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { getLlama, type LlamaContextSequence, type LlamaModel, type Token } from 'node-llama-cpp';
import { LLAMACPP_LOG_PATH } from '../../app/config/folders.ts';
import { VEYRA } from '../../app/models/characters/CHARACTERS.ts';
import { DEFAULT_INFERENCE_SETTINGS, type SamplerPreset } from '../../app/models/User.ts';
import type { ChatService } from '../../app/services/chat/ChatService.ts';
import { ChatServiceUtils } from '../../app/services/chat/ChatServiceUtils.ts';
import { UserSettingKey } from '../../app/services/settings/UserSettingKey.ts';
import { UserSettingsService } from '../../app/services/settings/UserSettingsService.ts';
import { createDevice, type Device } from '../../phone/device/device.ts';
import { usageOf } from '../../phone/device/monitor/processUsage.ts';
import { withoutPage } from '../../phone/device/shared/withoutPage.ts';
import type { DocumentsPageSide } from '../../phone/ports/pageSide.ts';
import { connectPhone, phone } from '../../phone/ports/phone.ts';

/** Longer than unused models stay loaded. The engine's process itself stays longer. */
const CLOSING_SECONDS = 8;
const ROUNDS = 10;
const REPLY_LENGTH = 64;
const CHAT_LENGTH = 2_000;
const CONTEXT_SIZE = 4_096;
const BATCH_SIZE = 512;
const THREADS = Math.max(1, Math.floor(availableParallelism() / 2));

const SESSION = 'bench';
const QUESTION = 'Please write a long story about a lighthouse and its keeper.';
/** In the app's own prompt format. */
const TURN = `\n<|im_start|>User\n${QUESTION}<|im_end|>\n<|im_start|>Veyra\n`;
const SENTENCE = 'The keeper of the old lighthouse walked along the shore and thought about the ships of his youth. ';

/** Both sides sample with the same settings. Dynamic temperature is off, because the bare library lacks it. */
const SAMPLER: SamplerPreset = {
  id: 'bench',
  name: 'Bench',
  temp: 0.8,
  dynamicTempRange: 0,
  topP: 1,
  topK: 40,
  minP: 0.1,
  contextSize: CONTEXT_SIZE,
  maxResponseLength: REPLY_LENGTH,
  xtcProbability: 0,
  xtcThreshold: 0.1,
  repetitionPenalty: 1.05,
  dryMultiplier: 0.8,
  dryBase: 1.75,
  dryAllowedLength: 2,
  repetitionPenaltyRange: 512,
  dryPenaltyRange: 1024,
};

interface Round {
  firstTokenMs: number;
  tokensPerSecond: number;
  /** Tokens that were read before the reply. */
  read: number;
}

/** Compares the app with the bare library. Alternates between them, with the same model, chat and settings. */
export async function benchEngine(modelFile: string): Promise<void> {
  const dataFolder = await mkdtemp(join(tmpdir(), 'veyra-bench-'));
  const device = await createDevice({ dataFolder, assetsFolder: resolve('app/assets'), checks: false, services: {} });
  connectPhone({ ...withoutPage(), ...device.ports });
  try {
    const bare = await BareChat.start(resolve(modelFile));
    const chat = await AppChat.start(device, resolve(modelFile), bare.systemPrompt);
    const rounds: { app: Round; bare: Round }[] = [];
    for (let round = 0; round < ROUNDS; round++) rounds.push({ app: await chat.ask(), bare: await bare.ask() });
    const loaded = await memoryOf(device);
    chat.close();
    await pause(CLOSING_SECONDS * 1000);
    console.log(`\n${basename(modelFile)}, ${THREADS} threads, a chat of ${CHAT_LENGTH} tokens, ${ROUNDS} rounds`);
    const row = (side: 'app' | 'bare') => ({
      'tokens a second': median(rounds.map((round) => round[side].tokensPerSecond)),
      'ms to the first token': median(rounds.map((round) => round[side].firstTokenMs)),
      'tokens read for it': median(rounds.map((round) => round[side].read)),
    });
    console.table({ 'the app': row('app'), 'the bare library': row('bare') });
    console.log(
      `Memory of the engine: ${loaded} MB with the chat, ${await memoryOf(device)} MB ${CLOSING_SECONDS} s after closing`,
    );
  } finally {
    await device.close();
    await rm(dataFolder, { recursive: true, force: true });
  }
}

/** A chat through the app's own services. */
class AppChat {
  private engine?: ChatService;
  private asked = 0;
  private first = 0;
  private onReady = () => {};

  private constructor(private readonly logFile: string) {}

  static async start(device: Device, modelFile: string, systemPrompt: string): Promise<AppChat> {
    const { uri } = await (phone.documents as unknown as DocumentsPageSide).linked(modelFile);
    await UserSettingsService.saveSetting(UserSettingKey.N_BATCH_SETTING, BATCH_SIZE);
    const chat = new AppChat(await device.context.appPaths.real(`${LLAMACPP_LOG_PATH}${SESSION}.log`));
    const ready = chat.untilReady();
    chat.engine = await ChatServiceUtils.startREPL({
      sessionId: SESSION,
      promptCacheId: SESSION,
      systemPrompt,
      inferenceSettings: { ...DEFAULT_INFERENCE_SETTINGS, modelPath: uri },
      history: [],
      character: VEYRA,
      greeting: '',
      samplerPreset: SAMPLER,
      onReady: () => chat.onReady(),
    });
    chat.engine.onError((message) => {
      throw new Error(message);
    });
    chat.engine.onMessage(() => {
      chat.first ||= performance.now();
    });
    await ready;
    return chat;
  }

  async ask(): Promise<Round> {
    this.first = 0;
    const ready = this.untilReady();
    const began = performance.now();
    await this.engine?.sendMessage([{ role: 'user', msg: QUESTION, grammar: null, imgPath: null }]);
    await ready;
    const ended = performance.now();
    const [, read, written] = await this.logged(++this.asked);
    const tokensPerSecond = ((Number(written) - 1) / (ended - this.first)) * 1000;
    return { firstTokenMs: this.first - began, tokensPerSecond, read: Number(read) };
  }

  close(): void {
    this.engine?.dispose();
  }

  /** The log's line about a reply. It is written a little later than the events. */
  private async logged(reply: number): Promise<string[]> {
    for (;;) {
      const log = await readFile(this.logFile, 'utf8');
      const line = [...log.matchAll(/read (\d+) tokens, wrote (\d+)/g)][reply];
      if (line) return line;
      await pause(5);
    }
  }

  private untilReady(): Promise<void> {
    return new Promise((resolve) => {
      this.onReady = resolve;
    });
  }
}

class BareChat {
  private said: Token[] = [];

  private constructor(
    private readonly model: LlamaModel,
    private readonly sequence: LlamaContextSequence,
    readonly systemPrompt: string,
  ) {}

  static async start(modelPath: string): Promise<BareChat> {
    const llama = await getLlama({ gpu: false, build: 'never', skipDownload: true, maxThreads: 0 });
    const model = await llama.loadModel({ modelPath });
    const context = await model.createContext({
      contextSize: CONTEXT_SIZE,
      batchSize: BATCH_SIZE,
      threads: THREADS,
      // The app's own defaults.
      flashAttention: true,
    });
    const sentences = Math.ceil(CHAT_LENGTH / model.tokenize(SENTENCE).length);
    const chat = new BareChat(model, context.getSequence(), SENTENCE.repeat(sentences));
    chat.said = model.tokenize(`<|im_start|>system\n${chat.systemPrompt}<|im_end|>`, true);
    await chat.sequence.evaluateWithoutGeneratingNewTokens(chat.said);
    return chat;
  }

  async ask(): Promise<Round> {
    const question = this.model.tokenize(TURN, true);
    this.said.push(...question);
    const began = performance.now();
    let first = 0;
    let written = 0;
    const options = {
      temperature: SAMPLER.temp,
      topK: SAMPLER.topK,
      topP: SAMPLER.topP,
      minP: SAMPLER.minP,
      repeatPenalty: {
        penalty: SAMPLER.repetitionPenalty,
        punishTokens: () => this.said.slice(-SAMPLER.repetitionPenaltyRange),
        maxPunishTokens: SAMPLER.repetitionPenaltyRange,
      },
      dryRepeatPenalty: {
        strength: SAMPLER.dryMultiplier,
        base: SAMPLER.dryBase,
        allowedLength: SAMPLER.dryAllowedLength,
        lastTokens: SAMPLER.dryPenaltyRange,
      },
    };
    for await (const token of this.sequence.evaluate(question, options)) {
      first ||= performance.now();
      this.said.push(token);
      this.model.detokenize([token]);
      if (++written === REPLY_LENGTH) break;
    }
    const tokensPerSecond = ((written - 1) / (performance.now() - first)) * 1000;
    return { firstTokenMs: first - began, tokensPerSecond, read: question.length };
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function memoryOf(device: Device): Promise<number> {
  const usage = await usageOf([...device.context.modelProcesses]);
  return Math.round(usage.reduce((sum, { memoryBytes }) => sum + memoryBytes, 0) / 1_048_576);
}

function median(values: number[]): number {
  const sorted = values.filter(Number.isFinite).sort((a, b) => a - b);
  const middle = sorted.length / 2;
  return Math.round((((sorted[Math.floor(middle)] ?? 0) + (sorted[Math.ceil(middle) - 1] ?? 0)) / 2) * 10) / 10;
}
