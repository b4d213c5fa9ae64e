import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import type { ReferenceDocument } from '../../database/DBReferenceService.ts';
import { readMetaData } from '../../history/DrawerEntry.ts';
import { tryDecodeURIComponent } from '../../utils/text.ts';
import type { AttachedDocument, ChatScreenParams } from '../ChatScreenParams.ts';
import { cutToFit } from '../context/contextRoom.ts';
import type { InterimResult, ReferenceSource } from '../context/contextSources.ts';
import { readText } from '../context/contextualisePrompt.ts';
import { filledText } from '../context/runTool.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { continueOnFailure } from '../turns/continueOnFailure.ts';
import { buildAgentContext } from './agentContext.ts';
import type { SessionCore } from './SessionCore.ts';
import type { StoredChat } from './storedChat.ts';
import { storeMetaData } from './storeSession.ts';

export const attachedIds = ({ attached = [] }: ChatScreenParams) => [...new Set(attached.map(({ id }) => id))];

/** Finds what the chat's documents say about a text. `sent` goes to the model with it. */
export const findInDocuments =
  (core: SessionCore): ReferenceSource['getContext'] =>
  (text, sent = '') => {
    const hasInContext = (part: string) => sent.includes(part) || core.engine.hasInContext(part);
    const reader = { fill: (part: string) => core.fill(part), hasInContext };
    return continueOnFailure(core, async () => core.helpers.references?.getContext(text, reader));
  };

/** What the model gets of the documents that came with a message. Those that were deleted since are left out. */
export async function readSentWith(core: SessionCore, { timestamp }: ChatMessage): Promise<string[]> {
  const [{ REFERENCES }, { pathOf }] = await Promise.all([core.database(), import('../../references/documents.ts')]);
  const read: string[] = [];
  for (const { id, sentAt } of core.params.attached ?? []) {
    const document = sentAt === timestamp ? await REFERENCES.findReferenceById(id) : null;
    if (!document) continue;
    const text = { output: await phone.files.readText(pathOf(document)) };
    const common = { originalInput: '', agentContext: buildAgentContext(core, false) };
    const result = await readText(common, document.originalFilename, text);
    read.push(
      cutToFit(
        filledText(result, (part) => core.fill(part)),
        core.engine.talkRoom / 2,
      ),
    );
  }
  return read;
}

/** The character knows this document from now on, also when the chat is opened again. */
export async function attachDocument(core: SessionCore, document: AttachedDocument): Promise<void> {
  await core.helpers.references?.addLorebook(document.id);
  core.params = { ...core.params, attached: [...(core.params.attached ?? []), document] };
  await storeMetaData(core);
}

/** It stays as long as the character knows the document, so that the user can take that away. */
export const cardOf = ({ rules }: SessionCore, { id, originalFilename }: ReferenceDocument): InterimResult => ({
  documentId: id,
  title: tryDecodeURIComponent(originalFilename),
  icon: 'apps/references/icon.webp',
  ...(rules.isOverApp
    ? { snippet: '' }
    : { snippet: t('View in the References mini-app'), link: 'veyra://app/ReferencesAppScreen' }),
});

/**
 * When the chat opens. Deleted documents are left out, and those whose message was deleted or goes back into the message
 * field: there the user may remove the document.
 */
export async function takeInAttached(core: SessionCore, { group, unanswered }: StoredChat): Promise<void> {
  const attached = readMetaData(group?.metaData ?? null)?.attached ?? core.params.attached;
  if (!Array.isArray(attached)) return;
  const database = await core.database();
  const left: AttachedDocument[] = [];
  const cards = new Map<number, InterimResult>();
  for (const document of attached as AttachedDocument[]) {
    const { id, sentAt } = document;
    const [message] = sentAt ? await database.findChatHistoryBySessionId(core.sessionId, sentAt - 1, sentAt) : [];
    const hasMessage = !sentAt || (message && message.id !== unanswered?.id);
    const reference = hasMessage && (await database.REFERENCES.findReferenceById(id));
    if (!reference) continue;
    left.push(document);
    if (!sentAt) cards.set(id, cardOf(core, reference));
  }
  core.params = { ...core.params, attached: left };
  core.set({ interimResults: [...cards.values()] });
}
