import { phone } from '../../../../phone/ports/phone.ts';
import { isVisible } from '../../utils/text.ts';
import type { ChatCore } from './ChatCore.ts';
import type { ChatState } from './ChatState.ts';

/** Asks for the chat's new name, by which it is listed too. */
export async function renameChat(core: ChatCore<ChatState & { chatName: string }>): Promise<void> {
  const answer = await phone.alerts.prompt(core.t('Update chat name'), undefined, {
    text: core.state.chatName,
    placeholder: 'placeholder',
    buttons: [{ text: core.t('Cancel'), style: 'cancel' }, { text: core.t('OK') }],
  });
  if (answer.button !== 1 || !isVisible(answer.text)) return;
  core.set({ chatName: answer.text });
  const database = await core.database();
  await database.updateChatHistoryGroupName(core.sessionId, answer.text);
}
