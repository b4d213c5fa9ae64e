import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { emailOf, namedContacts } from './namedContacts.ts';

const NEEDED = "'subject' and 'message' parameters";

export class SendEmailTool extends Tool {
  protected readonly errorPrefix = 'SendEmailTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const subject = this.requireText(parameters.subject, NEEDED).trim();
    const body = this.requireText(parameters.message, NEEDED).trim();
    progress('Preparing an email...');
    const addresses = (await namedContacts(context)).flatMap((contact) => emailOf(contact) ?? []);
    context.abortSignal?.throwIfAborted();
    const recipients = addresses.map((address) => encodeURIComponent(address).replace('%40', '@')).join(',');
    const fields = `subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
    await phone.links.open(`mailto:${recipients}?${fields}`);
    const card = { title: subject, snippet: t('Send it in your mail program.'), icon: this.icon };
    progress(`Opened a draft in your mail program: ${subject}. It isn't sent yet.`, [card]);
    return { output: '' };
  }
}
