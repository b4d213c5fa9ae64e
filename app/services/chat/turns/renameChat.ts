import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import { isVisible } from '../../utils/text.ts';
import type { ChatCore } from './ChatCore.ts';
import type { ChatState } from './ChatState.ts';

/** Asks for the new name. */
export async function renameChat(core: ChatCore<ChatState & { chatName: string }>): Promise<void> {
  const answer = await phone.alerts.prompt(t('Update chat name'), undefined, {
    text: core.state.chatName,
    placeholder: 'placeholder',
    buttons: [{ text: t('Cancel'), style: 'cancel' }, { text: t('OK') }],
  });
  if (answer.button !== 1 || !isVisible(answer.text)) return;
  core.set({ chatName: answer.text });
  const database = await core.database();
  await database.updateChatHistoryGroupName(core.sessionId, answer.text);
}
