import type { Contact } from '../../../../../phone/ports/contacts.ts';
import { phone } from '../../../../../phone/ports/phone.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { namedContacts } from './namedContacts.ts';

export class SendSMSTool extends Tool {
  protected readonly failsAs = 'SendSMSTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const message = this.needed(parameters.message, "'message' parameter");
    progress('Sending SMS...');
    const text = message.trim();
    if (!(await phone.sms.isAvailable())) throw new Error('SMS is not available on this device.');
    const recipient = (await namedContacts(context)).map(numberOf).find(Boolean);
    if (!recipient) throw new Error('No valid contacts with phone number to send SMS to.');
    context.abortSignal?.throwIfAborted();
    await phone.sms.compose([recipient], text);
    progress(`Sent SMS: ${text}`);
    return { output: '' };
  }
}

function numberOf({ phoneNumbers }: Contact): string | undefined {
  const usable = phoneNumbers.filter(({ number }) => number);
  return (usable.find(({ isPrimary }) => isPrimary) ?? usable[0])?.number;
}
