import type { Alerts } from '../ports/alerts.ts';
import type { Links } from '../ports/links.ts';

/** Only what a browser opens by itself: links come from agents and models. */
export function createLinks(alerts: Alerts): Links {
  return {
    async open(address) {
      const url = URL.parse(address);
      if (!url) throw new Error(`"${address}" is not an address.`);
      if (url.protocol === 'mailto:' || url.protocol === 'sms:') return void location.assign(url);
      if (url.protocol !== 'https:' && url.protocol !== 'http:') {
        throw new Error(`Addresses that begin with "${url.protocol}" can't be opened.`);
      }
      // The new page would take this one's place, and bring in what its address says.
      if (url.origin === location.origin) throw new Error('This address leads to Veyra itself.');
      // Browsers open a page only after a touch; a slow answer may come too late for that.
      if (openPage(url)) return;
      const buttons = [{ text: 'Cancel', style: 'cancel' as const }, { text: 'Open' }];
      if ((await alerts.show('Open Page', url.host, buttons, { cancelable: true })) === 1) openPage(url);
    },
  };
}

function openPage(url: URL): boolean {
  const opened = window.open(url, '_blank');
  if (opened) opened.opener = null;
  return Boolean(opened);
}
