import type { Contact } from '../../../../../phone/ports/contacts.ts';
import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { findRecipients } from './recipients.ts';

export class SendSMSTool extends Tool {
  protected readonly errorPrefix = 'SendSMSTool';

  override async prepare(): Promise<void> {
    if (!(await phone.sms.isAvailable())) throw new Error('SMS is not available on this device.');
  }

  protected async run(step: ToolStep): Promise<ToolResult> {
    const { parameters, context, progress } = step;
    const message = this.requireText(parameters.message, "'message' parameter");
    progress(t('Preparing an SMS...'));
    const text = message.trim();
    await this.prepare();
    const contact = (await findRecipients(step)).find(numberOf);
    const recipient = contact && numberOf(contact);
    if (!recipient) throw new Error('No valid contacts with phone number to send SMS to.');
    context.abortSignal?.throwIfAborted();
    await phone.sms.compose([recipient], text);
    const note = t('To: {{names}}', { names: contact.name || contact.firstName || recipient });
    const card = { title: text, snippet: t("It isn't sent yet."), note, icon: this.icon };
    progress(t("Opened a draft in your messages app: {{text}}. It isn't sent yet.", { text }), [card]);
    return { output: '' };
  }
}

function numberOf({ phoneNumbers }: Contact): string | undefined {
  const usable = phoneNumbers.filter(({ number }) => number);
  return (usable.find(({ isPrimary }) => isPrimary) ?? usable[0])?.number;
}
