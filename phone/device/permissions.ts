import type { PermissionsPageSide } from '../ports/pageSide.ts';
import type { PermissionName, Permissions } from '../ports/permissions.ts';
import type { DeviceContext } from './context.ts';
import { Audience } from './shared/audience.ts';
import { savedState } from './shared/savedState.ts';

/** What the user is asked where the browser has no such permission. */
const QUESTIONS: Partial<Record<PermissionName, string>> = {
  calendar: 'Allow Veyra to read and change your calendar?',
  contacts: 'Allow Veyra to read your contacts?',
  mediaLibrary: 'Allow Veyra to save pictures to your albums?',
};

export interface DevicePermissions extends Permissions, Omit<PermissionsPageSide, 'on'> {
  on: PermissionsPageSide['on'];
}

export async function createPermissions(context: DeviceContext): Promise<DevicePermissions> {
  const saved = await savedState<Partial<Record<PermissionName, boolean>>>(context, 'permissions', {});
  /** A refusal holds until the next start: the phone has no settings page where it could be taken back. */
  const refused = new Set<PermissionName>();
  const events = new Audience<{ ask: { name: PermissionName; question: string | null } }>();
  const asking = new Map<PermissionName, { answer: Promise<boolean>; settle(granted: boolean): void }>();

  const granted = (name: PermissionName) => context.permissionAnswers.get(name) ?? saved.value[name] ?? false;

  const ask = (name: PermissionName, question: string | null) => {
    const running = asking.get(name);
    if (running) return running.answer;
    let settle = (_granted: boolean) => {};
    const answer = new Promise<boolean>((resolve) => {
      settle = resolve;
    });
    asking.set(name, { answer, settle });
    events.emit('ask', { name, question });
    return answer;
  };
  const settle = (name: PermissionName, answer: boolean) => {
    asking.get(name)?.settle(answer);
    asking.delete(name);
  };
  // Nobody is left to answer: refused this time, and asked again the next.
  context.page.on('detached', () => {
    for (const name of [...asking.keys()]) settle(name, false);
  });

  return {
    on: (event, listener) => events.on(event, listener),
    async request(name) {
      // Every app may change the volume of its own sounds.
      if (name === 'audioSettings') return context.permissionAnswers.get(name) ?? true;
      const question = QUESTIONS[name] ?? null;
      const isDecided =
        context.permissionAnswers.has(name) || (question !== null && (refused.has(name) || saved.value[name]));
      // The browser may have changed its mind since, so a page always asks it.
      return isDecided || !events.hears('ask') ? granted(name) : ask(name, question);
    },
    async answer(name, answer) {
      saved.value[name] = answer;
      if (!answer) refused.add(name);
      settle(name, answer);
      await saved.save();
    },
  };
}
