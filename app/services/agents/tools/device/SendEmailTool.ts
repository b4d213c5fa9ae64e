import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { truncate } from '../../../utils/text.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';
import { emailOf, findRecipients, typedAddresses } from './recipients.ts';

const SHOWN = 40;

export class SendEmailTool extends Tool {
  protected readonly errorPrefix = 'SendEmailTool';

  protected async run(step: ToolStep): Promise<ToolResult> {
    const { parameters, context, progress } = step;
    const body = this.requireText(parameters.message, "the 'message' parameter").trim();
    const subject = textOf(parameters.subject).trim();
    progress(t('Preparing an email...'));
    const typed = typedAddresses(step);
    const addresses = typed.length ? typed : (await findRecipients(step)).flatMap((contact) => emailOf(contact) ?? []);
    context.abortSignal?.throwIfAborted();
    const recipients = addresses.map((address) => encodeURIComponent(address).replace('%40', '@')).join(',');
    const fields = `subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
    await phone.links.open(`mailto:${recipients}?${fields}`);
    const note = addresses.length ? t('To: {{names}}', { names: addresses.join(', ') }) : undefined;
    const card = {
      title: subject || truncate(body, SHOWN),
      snippet: t('Send it in your mail program.'),
      note,
      icon: this.icon,
    };
    progress(t("Opened a draft in your mail program: {{name}}. It isn't sent yet.", { name: card.title }), [card]);
    return { output: '' };
  }
}
