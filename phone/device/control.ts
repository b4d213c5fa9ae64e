import type { Control } from '../ports/control.ts';
import type { ControlPageSide, TestCommand } from '../ports/pageSide.ts';
import type { DeviceContacts } from './contacts.ts';
import type { DeviceContext } from './context.ts';
import type { DeviceEntries } from './entries.ts';
import type { DeviceFetch } from './fetch.ts';
import type { DeviceNotices } from './notices.ts';
import { BufferedEmitter } from './shared/BufferedEmitter.ts';
import type { SharedStorage } from './shared/sharedStorage.ts';
import type { DeviceSystem } from './system.ts';
import type { DeviceNativeUtils } from './VeyraNativeUtils.ts';

interface OtherPorts {
  contacts: DeviceContacts;
  entries: DeviceEntries;
  fetch: DeviceFetch;
  nativeUtils: DeviceNativeUtils;
  notices: DeviceNotices;
  storage: SharedStorage;
  system: DeviceSystem;
}

/** Lets tests simulate the phone and its user. Commands for the page are sent there. */
export function createControl(context: DeviceContext, otherPorts: OtherPorts): Control & ControlPageSide {
  const { contacts, entries, fetch, nativeUtils, notices, storage, system } = otherPorts;
  let waiting: TestCommand[] = [];
  /** Commands that stay in effect. New pages get them too. */
  const lasting = new Map<string, TestCommand>();
  const events = new BufferedEmitter<{ command: TestCommand }>(() => {
    const commands = [...lasting.values(), ...waiting];
    waiting = [];
    for (const command of commands) events.emit('command', command);
  });
  const send = async (command: TestCommand) => {
    if (command.name === 'biometrics' || command.name === 'location') lasting.set(command.name, command);
    else if (!events.hasListeners('command')) waiting.push(command);
    events.emit('command', command);
  };

  return {
    on: (event, listener) => events.on(event, listener),
    dueNotice: (id) => notices.due(id),
    shownNotices: async () => notices.shown(),
    pressNotice: (id) => notices.pressed(id),
    dismissNotice: (id) => notices.dismissed(id),
    shareText: (text) => entries.raise('shared', { text }),
    shortcut: (text) => entries.raise('shortcut', { userInfo: { action: 'ProcessText', text } }),
    async selectText(text) {
      nativeUtils.launch({ action: 'processText', text });
    },
    openAssistant: (initialMessage) => entries.raise('assistant', { initialMessage }),
    closeAssistant: () => entries.raise('assistantClosed', undefined),
    headless: (data) => entries.requestHeadless(data),
    backgroundFetch: () => fetch.raise(),
    async fetchTimeout() {
      fetch.timeOut();
    },
    async fetchStatus(status) {
      fetch.setStatus(status);
    },
    appState: (state) => send({ name: 'appState', args: [state] }),
    biometrics: (outcome) => send({ name: 'biometrics', args: [outcome] }),
    say: (text, options) => send({ name: 'say', args: [text, options] }),
    location: (position) => send({ name: 'location', args: [position] }),
    openRoute: (name, params) => send({ name: 'openRoute', args: [name, params] }),
    async permission(name, granted) {
      context.permissionAnswers.set(name, granted);
    },
    async system(info) {
      system.report(info);
    },
    async contacts(list) {
      contacts.report(list);
    },
    sharedFiles: () => storage.saved(),
  };
}
