import type { PermissionsPageSide } from '../ports/pageSide.ts';
import { ASKED_OF_USER, type PermissionName, type Permissions } from '../ports/permissions.ts';
import type { DeviceContext } from './context.ts';
import { BufferedEmitter } from './shared/BufferedEmitter.ts';
import { savedState } from './shared/savedState.ts';

export interface DevicePermissions extends Permissions, Omit<PermissionsPageSide, 'on'> {
  on: PermissionsPageSide['on'];
}

export async function createPermissions(context: DeviceContext): Promise<DevicePermissions> {
  const saved = await savedState<Partial<Record<PermissionName, boolean>>>(context, 'permissions', {});
  const events = new BufferedEmitter<{ ask: { name: PermissionName } }>();
  const asking = new Map<PermissionName, { answer: Promise<boolean>; settle(granted: boolean): void }>();

  const granted = (name: PermissionName) => context.permissionAnswers.get(name) ?? saved.value[name] ?? false;

  const ask = (name: PermissionName) => {
    const running = asking.get(name);
    if (running) return running.answer;
    let settle = (_granted: boolean) => {};
    const answer = new Promise<boolean>((resolve) => {
      settle = resolve;
    });
    asking.set(name, { answer, settle });
    events.emit('ask', { name });
    return answer;
  };
  const settle = (name: PermissionName, answer: boolean) => {
    asking.get(name)?.settle(answer);
    asking.delete(name);
  };
  // Without a page nobody can answer. The next request asks the user again.
  context.page.on('detached', () => {
    for (const name of [...asking.keys()]) settle(name, false);
  });

  return {
    on: (event, listener) => events.on(event, listener),
    async request(name) {
      // Apps may always change their own volume.
      if (name === 'audioSettings') return context.permissionAnswers.get(name) ?? true;
      const isAskedOfUser = ASKED_OF_USER.some((asked) => asked === name);
      // A refused permission is requested again the next time, because the phone has no settings page to change the
      // answer.
      const isDecided = context.permissionAnswers.has(name) || (isAskedOfUser && saved.value[name]);
      // The browser's permission may have changed, so a connected page is always asked.
      return isDecided || !events.hasListeners('ask') ? granted(name) : ask(name);
    },
    async answer(name, answer) {
      saved.value[name] = answer;
      settle(name, answer);
      await saved.save();
    },
  };
}
