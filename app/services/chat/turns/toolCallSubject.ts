/** The first text argument of a call, such as a note's name. Undefined while the call is incomplete. */
export function toolCallSubject(call: string): string | undefined {
  try {
    const given: unknown[] = Object.values(JSON.parse(call).arguments);
    return given.find((value): value is string => typeof value === 'string' && value.trim() !== '');
  } catch {
    return undefined;
  }
}
