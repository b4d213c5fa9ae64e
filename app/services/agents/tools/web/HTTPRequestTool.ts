import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { messageOf } from '../../../utils/errors.ts';
import { truncate } from '../../../utils/text.ts';
import { isRecord } from '../../../utils/values.ts';
import { addressIn } from '../addresses.ts';
import { requestWithConsent } from '../requestWithConsent.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';

const SHOWN = 100;
/** Any other word can stand for a method too, and reaches the server. */
const isUsual = (method: string) => /^(get|post)$/i.test(method);
/** In bytes. The model gets only a small part of it. */
const LARGEST = 1 << 25;

export class HTTPRequestTool extends Tool {
  protected readonly errorPrefix = 'HTTPRequestTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const url = addressIn(this.requireText(parameters.url, "the 'url' parameter"));
    const method = textOf(parameters.method) || 'GET';
    const headers = this.readHeaders(textOf(parameters.headers) || '{}');
    const body = method.toUpperCase() === 'POST' ? textOf(parameters.body) : undefined;
    progress(t('Making {{method}} http request to {{address}}...', { method, address: truncate(url, SHOWN) }));
    const answer = await requestWithConsent(
      url,
      context,
      (way) => phone.http.request({ url, method, headers, body, largest: LARGEST, ...way }),
      { template: this.parameters.url, sent: [isUsual(method) ? '' : method, body ?? '', textOf(parameters.headers)] },
    );
    if (!answer.ok) throw new Error(`Failed to fetch data. Status: ${answer.status}, Response: ${answer.body}`);
    progress(t('Obtained results from http request: {{text}}', { text: truncate(answer.body, SHOWN) }));
    return { output: answer.body, isFetched: true };
  }

  private readHeaders(text: string): Record<string, string> {
    try {
      const headers: unknown = JSON.parse(text);
      if (!isRecord(headers)) throw new Error('They are no object');
      return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, textOf(value)]));
    } catch (error) {
      throw new Error(`Tool ${this.toolId} requires valid JSON for 'headers'. Error: ${messageOf(error)}`);
    }
  }
}
