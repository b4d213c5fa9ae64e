import type { Control } from '../ports/control.ts';
import type { ControlPageSide, PageOrder } from '../ports/pageSide.ts';
import type { DeviceContacts } from './contacts.ts';
import type { DeviceContext } from './context.ts';
import type { DeviceEntries } from './entries.ts';
import type { DeviceFetch } from './fetch.ts';
import type { DeviceNotices } from './notices.ts';
import { Audience } from './shared/audience.ts';
import type { SharedStorage } from './shared/sharedStorage.ts';
import type { DeviceSystem } from './system.ts';
import type { DeviceNativeUtils } from './VeyraNativeUtils.ts';

interface Neighbours {
  contacts: DeviceContacts;
  entries: DeviceEntries;
  fetch: DeviceFetch;
  nativeUtils: DeviceNativeUtils;
  notices: DeviceNotices;
  storage: SharedStorage;
  system: DeviceSystem;
}

/** Lets checks do what a phone or its user would. What happens in the page goes there as an order. */
export function createControl(context: DeviceContext, neighbours: Neighbours): Control & ControlPageSide {
  const { contacts, entries, fetch, nativeUtils, notices, storage, system } = neighbours;
  let waiting: PageOrder[] = [];
  /** What holds until told otherwise, for pages that open later. */
  const lasting = new Map<string, PageOrder>();
  const events = new Audience<{ order: PageOrder }>(() => {
    const orders = [...lasting.values(), ...waiting];
    waiting = [];
    for (const order of orders) events.emit('order', order);
  });
  const give = async (order: PageOrder) => {
    if (order.name === 'biometrics' || order.name === 'location') lasting.set(order.name, order);
    else if (!events.hears('order')) waiting.push(order);
    events.emit('order', order);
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
    headless: (data) => entries.raise('headless', { task: 'TextProcessingService', data }),
    backgroundFetch: () => fetch.raise(),
    async fetchTimeout() {
      fetch.timeOut();
    },
    async fetchStatus(status) {
      fetch.setStatus(status);
    },
    appState: (state) => give({ name: 'appState', args: [state] }),
    biometrics: (outcome) => give({ name: 'biometrics', args: [outcome] }),
    say: (text, options) => give({ name: 'say', args: [text, options] }),
    location: (position) => give({ name: 'location', args: [position] }),
    openRoute: (name, params) => give({ name: 'openRoute', args: [name, params] }),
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
