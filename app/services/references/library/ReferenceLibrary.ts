import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { buildChatScreenParamsFromCharacter } from '../../characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../../chat/ChatScreenParams.ts';
import { isConfirmed, tell, tellError, translateError } from '../../utils/alerts.ts';
import { discardPicked } from '../../utils/pickedImages.ts';
import { sleep, toggled } from '../../utils/values.ts';
import { ReferenceService } from '../ReferenceService.ts';
import { aboutDocuments } from './aboutDocuments.ts';
import { listReferences, qualityOf, type ReferenceListItem } from './ReferenceListItem.ts';
import { ViewedDocument } from './ViewedDocument.ts';

export type SortKey = 'originalFilename' | 'size' | 'date';

interface LibraryState {
  /** Null until they are loaded. */
  documents: readonly ReferenceListItem[] | null;
  sortKey: SortKey | null;
  direction: 'asc' | 'desc';
  /** The document whose row is open. */
  expandedId: number | null;
  /** In the order in which they were selected. */
  selectedIds: readonly number[];
  /** In the viewer. */
  viewed: ReferenceListItem | null;
  /** The one of the selected documents that is being processed. */
  processing: { id: number; status: string } | null;
  /** What the app is doing while the user waits. */
  status: string | null;
}

/** Lets the page draw the status before the work begins. */
const DRAW_DELAY_MS = 100;

const AWAKE_REASON = 'references';

const { compare: compareText } = new Intl.Collator();

const ASCENDING: Record<SortKey, (a: ReferenceListItem, b: ReferenceListItem) => number> = {
  originalFilename: (a, b) => compareText(a.originalFilename, b.originalFilename),
  size: (a, b) => a.size - b.size,
  // The newest comes first.
  date: (a, b) => b.date - a.date,
};

/** The list of documents that characters can use. */
export class ReferenceLibrary {
  readonly state = createStore<LibraryState>(() => ({
    documents: null,
    sortKey: null,
    direction: 'desc',
    expandedId: null,
    selectedIds: [],
    viewed: null,
    processing: null,
    status: null,
  }));

  private busy = new AbortController();

  /** Keeps the device awake until the returned function is called. */
  open(): () => void {
    phone.awake.hold(AWAKE_REASON).catch(console.warn);
    void this.init();
    return () => void phone.awake.release(AWAKE_REASON).catch(console.warn);
  }

  async init(): Promise<void> {
    this.state.setState({ viewed: null, expandedId: null, selectedIds: [] });
    await this.readList();
  }

  async pickDoc(): Promise<void> {
    await this.whileBusy('Extracting text from the document...', async () => {
      const [file] = (await phone.documents.pick().catch(failedPicking)).files;
      if (!file) return;
      // Otherwise the text would stay here when the user deletes the document.
      await this.addDocument(file.uri, file.name).finally(() => discardPicked(file.uri).catch(console.warn));
    });
  }

  /** Shows a status while `work` runs, and an alert if it fails. Does nothing while other work runs. */
  async whileBusy(status: string, work: (stopped: AbortSignal) => Promise<void>): Promise<void> {
    if (this.state.getState().status) return;
    this.state.setState({ status: t(status) });
    this.busy = new AbortController();
    const { signal } = this.busy;
    try {
      await sleep(DRAW_DELAY_MS);
      await work(signal);
    } catch (error) {
      tellError(error);
    }
    this.state.setState({ status: null });
  }

  /** Cancels the running work. */
  readonly stopWaiting = (): void => this.busy.abort();

  async addDocument(uri: string, fileName: string): Promise<void> {
    const { status } = this.state.getState();
    const showPart = (part: number) => this.state.setState({ status: `${status} ${Math.floor(part * 100)}%` });
    await ReferenceService.addDocumentFromUri(uri, fileName, showPart).catch(failedPicking);
    await this.init();
  }

  handleSort(sortKey: SortKey): void {
    this.state.setState((before) => {
      const direction = sortKey === before.sortKey && before.direction === 'asc' ? 'desc' : 'asc';
      return { sortKey, direction, documents: before.documents && inOrder(before.documents, sortKey, direction) };
    });
  }

  /** Toggles the document's row and its selection, independently of each other. */
  selectReference({ id }: ReferenceListItem): void {
    this.state.setState(({ expandedId, selectedIds }) => ({
      expandedId: expandedId === id ? null : id,
      selectedIds: toggled(selectedIds, id),
    }));
  }

  async deleteDoc(id: number): Promise<void> {
    const question = 'Are you sure you want to delete this document?';
    const yes = { text: t('Delete'), style: 'destructive' as const };
    if (!(await isConfirmed('Delete Document', question, yes))) return;
    try {
      ViewedDocument.stop(id);
      await ReferenceService.deleteReference(id);
      await this.init();
    } catch (error) {
      tellError(error);
    }
  }

  view(viewed: ReferenceListItem): void {
    this.state.setState({ viewed });
  }

  /** One after the other. Goes on when the screen closes, and ends when one fails. */
  async processSelected(): Promise<void> {
    if (this.state.getState().processing) return;
    for (const { id } of listSelected(this.state.getState())) {
      const document = this.find(id);
      if (!document || isProcessed(document)) continue;
      const viewed = ViewedDocument.open(document);
      const show = () => this.state.setState({ processing: { id, status: viewed.state.getState().status ?? '' } });
      const stopShowing = viewed.state.subscribe(show);
      show();
      const isDone = await viewed.process();
      stopShowing();
      await this.readList();
      // It may have been deleted meanwhile.
      if (!isDone && this.find(id)) break;
    }
    this.state.setState({ processing: null });
  }

  onCloseViewDocument(): Promise<void> {
    return this.init();
  }

  /** Parameters for a chat about the selected documents. */
  async startChat(): Promise<ChatScreenParams> {
    return aboutDocuments(await buildChatScreenParamsFromCharacter(VEYRA), this.state.getState().selectedIds);
  }

  private async readList(): Promise<void> {
    try {
      const documents = await listReferences();
      const { sortKey, direction } = this.state.getState();
      this.state.setState({ documents: sortKey ? inOrder(documents, sortKey, direction) : documents });
    } catch (error) {
      const message = 'There was an error initializing the References app: {{error}}';
      tell('Error', message, { error });
    }
  }

  private find(id: number): ReferenceListItem | undefined {
    return this.state.getState().documents?.find((document) => document.id === id);
  }
}

function inOrder(documents: readonly ReferenceListItem[], key: SortKey, direction: LibraryState['direction']) {
  const ascending = ASCENDING[key];
  return [...documents].sort((a, b) => (direction === 'asc' ? ascending(a, b) : ascending(b, a)));
}

const isProcessed = (document: ReferenceListItem) => qualityOf(document) === 'good';

const listSelected = ({ documents, selectedIds }: LibraryState) =>
  selectedIds.flatMap((id) => documents?.find((document) => document.id === id) ?? []);

export const isSelectedDocumentsProcessed = (state: LibraryState) => listSelected(state).every(isProcessed);

function failedPicking(error: unknown): never {
  throw new Error(t('There was an error picking the document: {{error}}', { error: translateError(error) }));
}
