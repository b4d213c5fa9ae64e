import { type DoneWork, outcomeOf, readDone } from '../../agents/tools/doneTools.ts';
import type { ChatService } from '../ChatService.ts';
import { cutToFit } from '../context/contextRoom.ts';
import type { ToolResult } from '../context/contextSources.ts';
import { findPassages } from '../context/contextualisePrompt.ts';
import { filledText } from '../context/runTool.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { continueOnFailure } from '../turns/continueOnFailure.ts';
import { findInDocuments, readSentWith } from './attachedDocuments.ts';
import type { ChatSessionState, Version } from './ChatSessionState.ts';
import { deleteUnusedChatImages } from './chatImages.ts';
import { passControlToVeyra } from './passControl.ts';
import type { Replies } from './Replies.ts';
import type { SessionCore } from './SessionCore.ts';

const listDone = ({ tools }: DoneWork): string =>
  Object.values(tools)
    .map(({ card }) => (card ? `${card.title}, ${card.snippet}` : 'a request was sent'))
    .join('; ');

/** Agents read a message when it is sent. Of its corrected words the model would promise what nobody does. */
function describeCorrection(work: DoneWork): string {
  const done = listDone(work);
  const earlier = done ? ` For its earlier words this was done, and still holds: ${done}.` : '';
  const other = done ? 'anything else' : 'something';
  return `The last message was changed after it had been sent.${earlier} If it asks to set, write or send ${other}, that hasn't been done: say so, and that it can be asked for in a new message.`;
}

/** The versions of the newest reply. The conversation continues from the one that is shown. */
export class Versions {
  constructor(
    private readonly core: SessionCore,
    private readonly replies: Replies,
  ) {}

  /** The text of the version that is shown, unless the engine knows it as its last reply. */
  getChosenLastMessage(): string | null {
    const newest = this.core.state.entries[0];
    if (!newest || newest.characterId === 'user') return null;
    const chosen = versionOnShow(this.core.state, newest).message;
    return chosen === this.core.lastReply ? null : chosen;
  }

  choose(page: number): void {
    const { core } = this;
    const { entries, alternatives, chosenPage, streaming } = core.state;
    const [newest, ...older] = entries;
    // While another version is being written, the newest entry is the question.
    if (page === chosenPage || page > alternatives.length || !newest || streaming) return;
    const stored = completeVersion(core.state, newest);
    const chosen = versionOnShow({ alternatives, chosenPage: page }, newest);
    // Behind one that was stopped, the one that is stored by now stays so: the user may have edited it.
    const shown = chosen.complete ? { ...chosen, complete: stored } : chosen;
    core.set({
      chosenPage: page,
      ...(page
        ? { alternatives: alternatives.with(page - 1, shown) }
        : { entries: [{ ...newest, ...shown }, ...older] }),
    });
    core.saver.saveSoon({ ...newest, ...shown });
  }

  /** The chat goes on from the version that is shown. Returns its text when the engine must be told. */
  keepChosen(): string | null {
    const chosen = this.getChosenLastMessage();
    this.keep((shown) => ({ ...shown, complete: undefined }));
    // An engine that starts again reads the chosen text from the database.
    return chosen !== null && this.unloadIfAhead() ? null : chosen;
  }

  /** The newest reply was edited. */
  async forgetEdited(text: string): Promise<void> {
    const { core, replies } = this;
    // With the next message the engine gets the version that is shown then.
    core.lastReply = null;
    const isItsLast = !replies.isEngineAhead && !isModelsTurn(core.state.phase);
    await (isItsLast ? core.engine.replaceReply(text) : core.engine.forgetChanged());
  }

  /** The chat goes on without the user: only the version that is stored stays. */
  keepStored(): void {
    this.keep((shown) => ({ ...shown, ...shown.complete, complete: undefined }));
  }

  private keep(choose: (shown: Version) => Version): void {
    const { core } = this;
    const [newest, ...older] = core.state.entries;
    if (!newest || !core.state.alternatives.length) return;
    const entry = { ...newest, ...choose(versionOnShow(core.state, newest)) };
    const dropped = this.picturesOfOthers();
    core.set({ entries: [entry, ...older], alternatives: [], chosenPage: 0 });
    const saved = core.saver.saveNow(entry);
    saved.then(() => deleteUnusedChatImages(dropped)).catch(console.warn);
  }

  /** Of the versions that aren't shown. To be deleted when the chosen version is stored. */
  picturesOfOthers(): string[] {
    const { state } = this.core;
    const [newest] = state.entries;
    if (!newest) return [];
    const { imgPath: kept } = versionOnShow(state, newest);
    const pictures = [newest, ...state.alternatives].map(({ imgPath }) => imgPath);
    return pictures.filter((imgPath): imgPath is string => imgPath !== null && imgPath !== kept);
  }

  async regenerate(): Promise<void> {
    const newest = this.newestReply();
    if (!newest) return;
    // The time stays the same: by it memories find the message.
    const streaming = { ...newest, message: '', displayMsg: null, imgPath: null, nonLocal: 0 };
    const alternatives = [versionOf(newest), ...this.core.state.alternatives];
    this.core.voice?.stopSpeaking();
    const instruction = this.core.takeInstruction();
    const question = this.core.state.entries.find(({ characterId }) => characterId === 'user');
    const request = async (service: ChatService) => {
      const done = await readDone(this.core);
      this.replies.doneBefore = done?.tools;
      // An engine that has started again knows the question only as it is stored.
      const documents = question && (question.documents ?? (await this.findDocuments(question)));
      const context = [...(documents ?? []), ...(done && question ? this.describeWork(done, question, service) : [])];
      const missing = context.filter((text) => !service.hasInContext(text.trim()));
      return service.regenLastMessage([...missing, instruction].filter(Boolean).join('\n\n'));
    };
    await this.write(newest, streaming, alternatives, request, instruction);
  }

  /** What agents have found out and done for the question, which the model would deny. */
  private describeWork(done: DoneWork, question: ChatMessage, service: ChatService): string[] {
    if (done.corrected === question.timestamp) return [describeCorrection(done)];
    // Without agents a later message has left it there. And what the user has refused has no results.
    if (!done.text || !done.results || !question.message.includes(done.text)) return [];
    const { core } = this;
    const textFor = (result: ToolResult) =>
      cutToFit(
        filledText(result, (text) => core.fill(text)),
        core.engine.talkRoom / 2,
      ).trim();
    const found = outcomeOf(done).results.map(textFor).filter(Boolean);
    // An alarm has only its card. The engine may still know that it should call for it, and shows that again.
    const isKnown = done.results.every((result) => service.hasInContext(textFor(result)));
    return found.length || isKnown ? found : [`This was already done for the last message: ${listDone(done)}.`];
  }

  /** What the model got isn't stored, and may have been deleted since: it gets what fits now. */
  private async findDocuments(question: ChatMessage): Promise<string[]> {
    const { core, replies } = this;
    const read = await continueOnFailure(core, () => readSentWith(core, question));
    const documents = await findPassages(
      {
        message: question.message,
        room: core.engine.talkRoom,
        agentContext: { chatHistory: core.state.entries },
        referenceService: { getContext: findInDocuments(core) },
        onReferenceInjected: (text) => {
          replies.referenceText = text;
        },
      },
      read ?? [],
    );
    core.change(question.key, { documents });
    return documents;
  }

  async continueReply(): Promise<void> {
    const newest = this.newestReply();
    if (!newest) return;
    const { alternatives: others, chosenPage } = this.core.state;
    const { message, imgPath } = versionOnShow(this.core.state, newest);
    const streaming = { ...newest, message, imgPath, displayMsg: null, complete: undefined };
    const alternatives = chosenPage ? [versionOf(newest), ...others] : others;
    await this.write(newest, streaming, alternatives, (service) => service.continueLastMessage(message));
  }

  /** Unloads an engine whose last reply isn't part of the chat. Its next request starts it again. */
  private unloadIfAhead(): boolean {
    const { isEngineAhead } = this.replies;
    if (isEngineAhead) this.core.engine.unloadChat();
    return isEngineAhead;
  }

  private newestReply(): ChatMessage | undefined {
    const { phase, entries } = this.core.state;
    const newest = entries[0];
    return phase === "user's turn" && newest?.characterId !== 'user' ? newest : undefined;
  }

  private async write(
    newest: ChatMessage,
    streaming: ChatMessage,
    alternatives: readonly Version[],
    request: (service: ChatService) => Promise<void>,
    instruction?: string,
  ): Promise<void> {
    const { core } = this;
    this.unloadIfAhead();
    const { entries, alternatives: earlier, chosenPage } = core.state;
    this.replies.begin(streaming, { earlier: { entry: newest, alternatives: earlier, chosenPage }, instruction });
    core.set({ streaming, alternatives, chosenPage: 0, entries: entries.slice(1) });
    try {
      passControlToVeyra(core);
      if (!(await core.engine.ask(request))) this.replies.endIncomplete();
    } catch (error) {
      core.alert('Error', error);
      this.replies.endIncomplete();
    }
  }
}

export const versionOf = ({ message, displayMsg, imgPath, complete }: Version): Version => ({
  message,
  displayMsg,
  imgPath,
  complete,
});

/** The version of the newest reply that the user sees. */
export const versionOnShow = (
  { alternatives, chosenPage }: Pick<ChatSessionState, 'alternatives' | 'chosenPage'>,
  newest: ChatMessage,
): Version => alternatives[chosenPage - 1] ?? versionOf(newest);

/** What is stored of it. */
export function completeVersion(
  shown: Pick<ChatSessionState, 'alternatives' | 'chosenPage'>,
  newest: ChatMessage,
): Version {
  const version = versionOnShow(shown, newest);
  return version.complete ?? versionOf(version);
}

/**
 * After a reload: the other versions of the newest reply, if that is still the same one. What is stored comes first, but a
 * version that was stopped stays on show: it is never stored.
 */
export function versionsAfterReload(
  { state, versionsBefore }: SessionCore,
  newest: ChatMessage | undefined,
): Pick<ChatSessionState, 'alternatives' | 'chosenPage'> {
  const [before] = state.entries;
  if (!newest || before?.id !== newest.id) return { alternatives: [], chosenPage: 0 };
  const shown = versionOf(before);
  const alternatives = [shown, ...versionsBefore].filter(({ message }) => message !== newest.message);
  return { alternatives, chosenPage: shown.complete?.message === newest.message ? alternatives.indexOf(shown) + 1 : 0 };
}

/** Also replaces the translation. */
export function withText(entry: ChatMessage, text: string): ChatMessage {
  return { ...entry, message: text, displayMsg: text, complete: undefined };
}
