import { t } from '../../design/translation.ts';
import type { Alerts } from '../ports/alerts.ts';
import { type Links, OWN_HOSTS } from '../ports/links.ts';

/** Opens only safe URL schemes, because links may come from agents and models. */
export function createLinks(alerts: Alerts): Links {
  return {
    async open(address) {
      const url = URL.parse(address);
      if (!url) throw new Error(t('"{{address}}" is not an address.', { address }));
      if (url.protocol === 'mailto:' || url.protocol === 'sms:') return void location.assign(url);
      if (url.protocol !== 'https:' && url.protocol !== 'http:') {
        throw new Error(t('Addresses that begin with "{{start}}" can\'t be opened.', { start: url.protocol }));
      }
      // A second page of the app would replace this one, and handle the requests in its URL.
      if (leadsHere(url)) throw new Error(t('This address leads to Veyra itself.'));
      // Browsers open windows only shortly after a touch.
      if (openPage(url)) return;
      const buttons = [{ text: t('Cancel'), style: 'cancel' as const }, { text: t('Open') }];
      if ((await alerts.show(t('Open Page'), url.host, buttons, { cancelable: true })) === 1) openPage(url);
    },
  };
}

/** The page has an address for each name of this computer. */
const leadsHere = (url: URL) => url.port === location.port && OWN_HOSTS.includes(url.hostname);

function openPage(url: URL): boolean {
  const opened = window.open(url, '_blank');
  if (opened) opened.opener = null;
  return Boolean(opened);
}
