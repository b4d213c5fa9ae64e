import type { Contact } from '../../../../../phone/ports/contacts.ts';
import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { namedContacts } from './namedContacts.ts';

export class SendSMSTool extends Tool {
  protected readonly errorPrefix = 'SendSMSTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const message = this.requireText(parameters.message, "'message' parameter");
    progress('Preparing an SMS...');
    const text = message.trim();
    if (!(await phone.sms.isAvailable())) throw new Error('SMS is not available on this device.');
    const recipient = (await namedContacts(context)).map(numberOf).find(Boolean);
    if (!recipient) throw new Error('No valid contacts with phone number to send SMS to.');
    context.abortSignal?.throwIfAborted();
    await phone.sms.compose([recipient], text);
    const card = { title: text, snippet: t("It isn't sent yet."), icon: this.icon };
    progress(`Opened a draft in your messages app: ${text}. It isn't sent yet.`, [card]);
    return { output: '' };
  }
}

function numberOf({ phoneNumbers }: Contact): string | undefined {
  const usable = phoneNumbers.filter(({ number }) => number);
  return (usable.find(({ isPrimary }) => isPrimary) ?? usable[0])?.number;
}
