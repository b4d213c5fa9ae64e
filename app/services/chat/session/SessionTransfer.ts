import { phone } from '../../../../phone/ports/phone.ts';
import { SESSIONS_LOCAL_FILE_PATH_BASE, TEMPORARY } from '../../../config/folders.ts';
import { messageOf } from '../../utils/errors.ts';
import { getFirstName } from '../../utils/text.ts';
import { sleep } from '../../utils/values.ts';
import { exportChatHistory } from '../transfer/exportChatHistory.ts';
import { importChatHistory } from '../transfer/importChatHistory.ts';
import type { MessageSaver } from '../turns/MessageSaver.ts';
import { renameChat } from '../turns/renameChat.ts';
import type { MessageEditing } from './MessageEditing.ts';
import type { SessionCore } from './SessionCore.ts';

/** The menu closes first. */
const NEW_CHAT_DELAY_MS = 500;

/** The whole conversation as one thing: its name, copies of it, and its way out of the app and back. */
export class SessionTransfer {
  constructor(
    private readonly core: SessionCore,
    private readonly saver: MessageSaver,
    private readonly editing: MessageEditing,
  ) {}

  async editChatHistoryGroupName(): Promise<void> {
    const { core } = this;
    await renameChat(core);
    core.params = { ...core.params, chatName: core.state.chatName };
  }

  async duplicateChatSession(): Promise<void> {
    const { core } = this;
    const { sessionId } = core.params;
    const copyId = crypto.randomUUID();
    await this.saver.flush();
    const database = await core.database();
    await database.replaceChatHistory(copyId, await database.findChatHistoryBySessionId(sessionId));
    const engineFile = `${SESSIONS_LOCAL_FILE_PATH_BASE}/${sessionId}`;
    if (await phone.files.exists(engineFile)) {
      await phone.files.copy(engineFile, `${SESSIONS_LOCAL_FILE_PATH_BASE}/${copyId}`);
    }
    await sleep(NEW_CHAT_DELAY_MS);
    const params = { ...core.params, sessionId: copyId, defaultInput: null, rolePlayId: null };
    await core.request({ kind: 'replace', screen: 'ChatScreen', params });
  }

  async importChatHistory(): Promise<void> {
    const { core } = this;
    const { files } = await phone.documents.pick({ types: ['application/json'], copy: true });
    const [file] = files;
    if (!file) {
      core.alert('Error', 'There was an error selecting the file.');
      return;
    }
    try {
      if (!file.name.toLowerCase().endsWith('.json')) throw new Error(`Selected file must be a JSON: ${file.uri}`);
      const text = await phone.files.readText(file.uri);
      await this.saver.flush();
      await importChatHistory(core.params.sessionId, core.params.character.id, text);
    } catch (error) {
      core.alert('Error importing chat history', messageOf(error));
      return;
    }
    await this.editing.reloadPage();
  }

  async shareConvoHistory(): Promise<void> {
    const { character, sessionId } = this.core.params;
    await this.saver.flush();
    const text = await exportChatHistory(sessionId);
    // The name comes from a card: it must not lead to another folder.
    const name = getFirstName(character.charCard.data.name).replace(/[^\p{L}\p{N}._-]/gu, '');
    const path = `${TEMPORARY}/${name}_${sessionId}_history.json`;
    await phone.files.writeText(path, text);
    try {
      await phone.share.open({ path });
    } catch (error) {
      console.warn('The conversation was not shared:', error);
    }
  }
}
