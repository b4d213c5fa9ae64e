import { sleep } from '../../utils/values.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { contextualisePrompt } from '../context/contextualisePrompt.ts';
import type { ChatEngine } from '../turns/ChatEngine.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { AttachedFile, Draft } from '../turns/Draft.ts';
import { goOnWithout } from '../turns/goOnWithout.ts';
import type { MessageSaver } from '../turns/MessageSaver.ts';
import { chatImageAddress, copyChatImage } from './chatImages.ts';
import { adjustExpression } from './expressions.ts';
import type { Replies } from './Replies.ts';
import type { SessionCore } from './SessionCore.ts';
import { storeSession } from './storeSession.ts';
import type { TurnTaking } from './TurnTaking.ts';
import type { Versions } from './Versions.ts';

const TURN_DELAY_MS = 200;
const CLEAR_AGAIN_MS = 500;
const LOOKING_AT_IMAGE = 'Looking at your image... (image processing on mobile may take 1 minute or more)';

interface Message {
  text: string;
  image: string | null;
  file: AttachedFile | null;
}

/** The user's turn: a message on its way from the field through the store to the engine. */
export class Sending {
  constructor(
    private readonly core: SessionCore,
    private readonly draft: Draft,
    private readonly saver: MessageSaver,
    private readonly engine: ChatEngine,
    private readonly turnTaking: TurnTaking,
    private readonly replies: Replies,
    private readonly versions: Versions,
  ) {}

  async sendMessage(typed: string): Promise<void> {
    const { core } = this;
    const { phase, attachedImage: image, attachedFile: file } = core.state;
    const text = core.rules.asksAboutAttachments ? typed.trim() || questionAbout(image, file) : typed;
    if (phase !== "user's turn" || (!text && file)) return;
    // What was said aloud leaves alone what is typed.
    const inputText = core.state.inputText === typed ? '' : core.state.inputText;
    core.set({ inputText, attachedImage: null, attachedFile: null });
    if (!text && !image) return;
    const message: Message = { text, image, file };
    const clearing = setTimeout(() => this.clearAgain(typed, message), CLEAR_AGAIN_MS);
    let entry: ChatMessage;
    try {
      // What is still being said of the last reply is answered already.
      core.helpers.voice?.hush();
      this.turnTaking.passControlToVeyra();
      entry = await this.store(message);
    } catch (error) {
      clearTimeout(clearing);
      this.putBack({ ...message, text: typed });
      core.alert('Error', error);
      this.turnTaking.passControlToUser({ hasReplied: false });
      return;
    }
    this.draft.sent(message, core.state.inputText).catch(console.error);
    if (file) this.draft.keepFile(entry.id, file).catch(console.error);
    const chosen = this.versions.takeChosen();
    const streaming = core.newMessage(core.params.character.id);
    this.replies.expect(streaming);
    core.set({ entries: [entry, ...core.state.entries], streaming });
    this.deliver(entry, message, chosen).catch((error) => this.fail(entry, error));
  }

  /** The model speaks without being asked. Nothing of it is shown or stored. */
  async breakSilence(prompt: string): Promise<void> {
    const { core, replies } = this;
    if (core.state.phase !== "user's turn") return;
    this.turnTaking.passControlToVeyra();
    replies.expectUnseen();
    try {
      const isAsked = await this.engine.ask((service) => service.sendMessage([{ role: 'context', msg: prompt }]));
      if (!isAsked) replies.breakOff();
    } catch (error) {
      core.alert('Error sending message', error);
      replies.breakOff();
    }
  }

  private async store({ text, image }: Message): Promise<ChatMessage> {
    const { core } = this;
    const translated = await core.helpers.userTranslator?.translate(text);
    const message = (translated || text).trim();
    adjustExpression(core, message);
    const imgPath = image ? await copyChatImage(image) : null;
    if (imgPath) core.set({ inProgressImage: chatImageAddress(imgPath), imageStatus: LOOKING_AT_IMAGE });
    const database = await core.database();
    // The chat may have been deleted while it was open.
    if (!(await database.findChatHistoryGroupBySessionId(core.sessionId))) await storeSession(core, database);
    const displayMsg = translated === undefined ? null : text.trim();
    return this.saver.insert({ ...core.newMessage('user', message), displayMsg, imgPath });
  }

  /** From here on the reply is what `Replies` hears of the engine. */
  private async deliver(entry: ChatMessage, message: Message, chosen: string | null): Promise<void> {
    const { core } = this;
    await sleep(TURN_DELAY_MS);
    if (core.isClosed) return;
    const turns = await this.contextualise(entry, message);
    if (core.isClosed) return;
    const { instruction } = core.state;
    if (instruction) turns.unshift({ role: 'context', msg: instruction });
    if (chosen !== null) turns.unshift({ role: 'assistant', msg: chosen });
    const isAsked = await this.engine.ask(
      (service) => {
        core.set({ instruction: '' });
        return service.sendMessage(turns).catch((error) => {
          if (!core.state.streaming?.message) core.set({ instruction });
          throw error;
        });
      },
      [entry],
    );
    if (!isAsked) this.giveUp(entry);
  }

  private contextualise(entry: ChatMessage, { image, file }: Message): Promise<ChatServiceMessage[]> {
    const { core, replies } = this;
    const { memories, references, agents } = core.helpers;
    return contextualisePrompt({
      message: entry.message,
      inferenceSettings: core.state.inferenceSettings,
      character: core.params.character,
      imageUri: image,
      attachedFile: file,
      memoryService: memories && { recall: (...said) => goOnWithout(core, () => memories.recall(...said)) },
      referenceService: references && { getContext: (text) => goOnWithout(core, () => references.getContext(text)) },
      agentsService: agents,
      agentContext: replies.agentContext(false),
      onAgentStatus: this.turnTaking.onAgentStatusCallback,
      onNonLocal: () => {
        core.change(entry.key, { nonLocal: 1 });
        this.saver.saveSoon({ ...entry, nonLocal: 1 });
      },
      onMemoryRecalled: (memory) => {
        core.set({ memoryGlow: true });
        if (memory.id > 0) replies.recalledMemory = memory;
      },
      onReferenceInjected: (text) => {
        replies.referenceText = text;
      },
      onImageDescribed: () => core.set({ inProgressImage: null, imageStatus: '' }),
    });
  }

  /** The engine may have the message or not: from the store it learns what is so. */
  private fail(entry: ChatMessage, error: unknown): void {
    const { core } = this;
    if (core.isClosed) return;
    if (core.state.phase !== 'stopping') core.alert('Error sending message', error);
    if (core.state.inferenceSettings.type !== 'local') this.engine.unloadChat();
    this.giveUp(entry);
  }

  private giveUp({ key }: ChatMessage): void {
    if (!this.core.state.streaming?.message) this.core.change(key, { unsent: true });
    this.replies.breakOff();
  }

  /** A field that reports late may hold the sent text once more. */
  private clearAgain(typed: string, message: Message): void {
    if (this.core.isClosed || this.core.state.inputText !== typed) return;
    this.core.set({ inputText: '' });
    this.draft.sent(message, '').catch(console.error);
  }

  private putBack({ text, image, file }: Message): void {
    const { inputText, attachedImage, attachedFile } = this.core.state;
    this.core.set({
      inputText: [text, inputText].filter(Boolean).join('\n'),
      attachedImage: attachedImage ?? image,
      attachedFile: attachedFile ?? file,
    });
    this.draft.change(this.core.state.inputText);
  }
}

function questionAbout(image: string | null, file: AttachedFile | null): string {
  if (file) return "What's this document about?";
  return image ? "What's in this image?" : '';
}
