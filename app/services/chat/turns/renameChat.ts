import { askForText } from '../../utils/alerts.ts';
import { isVisible } from '../../utils/text.ts';
import type { ChatCore } from './ChatCore.ts';
import type { ChatState } from './ChatState.ts';

/** Asks for the new name. */
export async function renameChat(core: ChatCore<ChatState & { chatName: string }>): Promise<void> {
  const answer = await askForText('Update chat name', undefined, {
    text: core.state.chatName,
    placeholder: 'Name',
    buttons: [{ text: 'Cancel', style: 'cancel' }, { text: 'OK' }],
  });
  if (answer.button !== 1 || !isVisible(answer.text)) return;
  core.set({ chatName: answer.text });
  const database = await core.database();
  await database.updateChatHistoryGroupName(core.sessionId, answer.text);
}
