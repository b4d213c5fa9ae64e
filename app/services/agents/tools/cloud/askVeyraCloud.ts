/*
 * Sends a GET query to the Veyra Cloud server and returns the parsed JSON unchecked, so each
 * caller casts it to its own shape.
 */
import { phone } from '../../../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../../../config/services.ts';
import type { AgentExecutionContext } from '../../../chat/context/contextSources.ts';
import { withinAMinute } from '../requestWithConsent.ts';

export function requireVeyraCloud(): void {
  if (VEYRA_API_URL) return;
  throw new Error('This needs the server of Veyra Cloud, and no address of one is set (VEYRA_API_URL)');
}

/** `service` is the name in error messages. */
export async function askVeyraCloud(
  path: string,
  query: Record<string, string | number>,
  service: string,
  context: AgentExecutionContext,
): Promise<unknown> {
  // Only values are encoded, so names must be plain: "sea & sky" becomes "query=sea%20%26%20sky".
  const members = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  const { ok, status, body } = await withinAMinute(context.abortSignal, (signal) =>
    phone.http.request({
      url: `${VEYRA_API_URL}/mcp/${path}?${members.join('&')}`,
      headers: { 'Content-Type': 'application/json' },
      signal,
    }),
  );
  // Checked before parsing, so a refusal with an empty body gives its status and not a JSON error.
  if (!ok) throw new Error(`Failed to fetch data from ${service}. Status: ${status}`);
  return JSON.parse(body);
}
