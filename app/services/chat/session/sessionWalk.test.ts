/*
 * Walks through a chat at random, one walk per seed, and checks that what is shown is what is
 * stored. Engine, agents and painter are replaced by ones that wait, fail or answer by chance,
 * while session and database are the real ones. Steps mostly start without waiting for the one
 * before, so that replies, paintings, edits and reopenings overlap. After the walk everything must
 * settle, match the database and survive a fresh opening.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { engines, prepareWalks, SEEDS, Walk } from '../../../../tests/support/randomWalk.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { buildChatScreenParamsFromCharacter } from '../../characters/buildChatScreenParams.ts';
import { Database } from '../../database/Database.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import type { SDSettings } from '../../imagegen/SDSettings.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatAgents, Subsystems } from '../../subsystems.ts';
import { sleep } from '../../utils/values.ts';
import { ChatSession } from './ChatSession.ts';
import { type ChatSnapshot, takeSnapshot } from './chatSnapshot.ts';
import { completeVersion } from './Versions.ts';

// Vitest lifts this above the imports, so `ChatSession` already gets the replaced engine start
// when it is loaded.
vi.mock('../replies/startREPL.ts', () => import('../../../../tests/support/randomWalk.ts'));
await prepareWalks();
const database = await Database.getInstance();
// These are the two elements that end a reply early, so replies also lead to painting and to tool
// calls.
engines.phrases = [
  '<stable_diffusion_prompt>a cat</stable_diffusion_prompt>',
  '<tool_call>{"name":"x","arguments":{}}</tool_call>',
];

const agents: ChatAgents = {
  getSystemPrompt: () => '',
  getGrammar: () => null,
  async run(_text, { abortSignal }, onStatus) {
    onStatus('Working', { name: 'Tool', icon: 'x' }, null);
    await sleep(engines.chance() * 40);
    // One run in twenty fails. Of the others four in ten bring a result, unless they were aborted,
    // and three in ten of those results are empty.
    if (engines.chance() < 0.05) throw new Error('No answer');
    const hasResult = !abortSignal?.aborted && engines.chance() < 0.4;
    return hasResult ? [{ output: engines.chance() < 0.7 ? 'A result' : '' }] : [];
  },
  dispose() {},
};
const painter: Partial<Subsystems['ImageGenService']> = {
  getSDModelSettings: async () => ({}) as SDSettings,
  extractSDPrompt: (text) => `words of ${text}`,
  async generateImage(_model, _prompt, _settings, onStatus, _characters, signal) {
    onStatus('Painting');
    await sleep(engines.chance() * 80);
    // Aborting is noticed only after the wait, as with a painter that can't stop at once. One
    // painting in ten fails by itself.
    if (signal?.aborted || engines.chance() < 0.1) throw new Error('No picture');
    const path = `/temporary/${crypto.randomUUID()}.png`;
    // The file must really exist, because the session copies it and then deletes it.
    await phone.files.writeBase64(path, 'AAAA');
    return path;
  },
};

/** As the screen does, which opens the chat anew whenever that asks for it. */
class Screen {
  session!: ChatSession;

  constructor(private params: ConstructorParameters<typeof ChatSession>[0]['params']) {
    this.open();
  }

  open(snapshot?: ChatSnapshot): void {
    const session: ChatSession = new ChatSession({
      params: this.params,
      snapshot,
      onRequest: (request) => {
        // Only a request to replace the chat screen is followed. Requests for other screens have
        // no effect here.
        if (request.kind !== 'replace' || request.screen !== 'ChatScreen') return;
        this.params = request.params;
        // Closing isn't awaited, so the old session may still be finishing while the new one opens
        // from its snapshot.
        void session.close();
        this.open(takeSnapshot(session.store.getState()));
      },
    });
    this.session = session;
    void session.open();
  }

  /**
   * Reads `this.session` at each call. The `look` taken from the screen below therefore still
   * shows the current session after a reopening.
   */
  readonly look = () => this.session.store.getState();
}

test.each(SEEDS)('whatever is pressed in a chat, no word is lost: %i', async (seed) => {
  vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Seeds vary the setup: even ones have the agents' app, and multiples of 3 can paint. Seed 6 has
  // both, seed 3 only painting, seed 1 neither.
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(seed % 2 ? [] : ['AgentsAppScreen']);
  standIn({ AgentsService: { createInstance: async () => agents }, ImageGenService: painter });
  const imgGenSettings = seed % 3 ? undefined : ({ imgGenFallbackPhrase: 'none', sdModel: { id: 'model' } } as never);
  const character = { ...VEYRA, id: `custom-${seed}`, imgGenSettings };
  const params = await buildChatScreenParamsFromCharacter(character, null, 'Hello.');
  const screen = new Screen(params);
  // Also closes the session when a check fails, whichever session is open by then.
  onTestFinished(() => screen.session.close());
  const { look } = screen;
  const walk = new Walk(seed, look);
  const settle = () => walk.settle(() => screen.session.comeBack());
  await settle();

  // Nothing is typed while the chat is loading.
  const type = () => look().phase !== 'loading' && screen.session.setInput(walk.write(look().inputText));
  const say = () => void screen.session.sendMessage();
  const stop = () => void screen.session.stopGenerating();
  const regenerate = () => void screen.session.regenerate();
  const goOn = () => void screen.session.continueReply();
  const breakSilence = () => void screen.session.breakSilence('Say something');
  // With two alternatives this gives 0, 1 or 2, so the number of choices is one more than the
  // alternatives.
  const choose = () => screen.session.chooseVersion(Math.floor(walk.chance() * (look().alternatives.length + 1)));
  const paint = () => {
    const message = walk.pick(look().entries);
    if (message && imgGenSettings) void screen.session.generateImage(message.key, message.message);
  };
  const stopPainting = () => screen.session.stopPainting();
  const edit = () => {
    const message = walk.pickMessage();
    // Of a reply another version may be chosen.
    const edited = message?.characterId === 'user' ? walk.write(message.message) : 'Edited';
    if (message) void screen.session.saveMessageEdit(message.key, edited);
  };
  const remove = () => {
    const message = walk.pickMessage();
    if (!message) return;
    // These words are meant to vanish, so the walk must not look for them at the end.
    walk.forget(message.message);
    void screen.session.deleteMessage(message.key);
  };
  const takeBack = () => {
    const unsent = look().entries.find((entry) => entry.unsent);
    if (unsent) void screen.session.takeBackUnsent(unsent.key);
  };
  const back = () => void screen.session.comeBack();
  const hear = () => deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  // Unlike a replaced screen, this waits for closing and passes no snapshot, so the new session
  // has to rely on what is stored.
  const reopen = async () => {
    await screen.session.close();
    screen.open();
  };
  const { wait } = walk;
  // Repeated entries carry more weight: sending stands three times in the full list of 21,
  // deleting once.
  const talking = [type, type, say, say, say, stop, regenerate, goOn, breakSilence, choose, wait, wait, wait];
  await walk.go(30, [...talking, paint, stopPainting, edit, remove, takeBack, back, hear, reopen]);

  await settle();
  const { entries, inProgressImage, agentStatus } = look();
  // The newest entry comes first, and it alone may have versions, so only there is the text
  // completed from the state.
  const shown = entries.map((entry, index) => (index ? entry : { ...entry, ...completeVersion(look(), entry) }));
  await screen.session.close();
  const stored = await database.findChatHistoryBySessionId(params.sessionId);
  const texts = (messages: typeof stored) => messages.map(({ message }) => message.trim());
  // The database gives the oldest message first and the screen the newest, so one side is turned
  // round. Blanks at the ends don't count.
  expect(texts(stored.reverse()), walk.report('stored and shown')).toEqual(texts(shown));
  // Once all is settled, no picture or agent may still seem to be at work.
  expect([inProgressImage, agentStatus], walk.report('status')).toEqual([null, null]);
  // Opened without a snapshot, the chat must find all words again in the database.
  screen.open();
  await settle();
  walk.checkWords();
  await screen.session.close();
  // After the last closing no engine may be left over, not even from a session replaced midway.
  expect(engines.running).toBe(0);
});
