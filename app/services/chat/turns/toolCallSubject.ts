import { isRecord } from '../../utils/values.ts';
import type { InterimResult } from '../context/contextSources.ts';

export type ToolCallResult = Pick<InterimResult, 'title' | 'snippet' | 'note' | 'link'>;

/** What has come of a call, which the app adds to it. Its link only opens what was set. */
export function toolCallResult(call: string): ToolCallResult | undefined {
  try {
    const { result } = JSON.parse(call);
    if (!isRecord(result)) return undefined;
    const [title = '', snippet = '', note, link] = [result.title, result.snippet, result.note, result.link].map(
      (value) => (typeof value === 'string' ? value : undefined),
    );
    return { title, snippet, note, link: /^veyra:\/\/(?:alarm|calendar)\//.test(link ?? '') ? link : undefined };
  } catch {
    return undefined;
  }
}

/** The first text argument of a call, such as a note's name. Undefined while the call is incomplete. */
export function toolCallSubject(call: string): string | undefined {
  try {
    const given: unknown[] = Object.values(JSON.parse(call).arguments);
    return given.find((value): value is string => typeof value === 'string' && value.trim() !== '');
  } catch {
    return undefined;
  }
}
