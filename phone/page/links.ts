import { t } from '../../design/translation.ts';
import type { Alerts } from '../ports/alerts.ts';
import { type Links, OWN_HOSTS } from '../ports/links.ts';

const PAGES = ['https:', 'http:'];
/** Open a draft in another program. */
const DRAFTS = ['mailto:', 'sms:'];

/** Opens only safe URL schemes, because links may come from agents and models. */
export function createLinks(alerts: Alerts): Links {
  return {
    async open(address) {
      const url = URL.parse(address);
      if (!url) throw new Error(t('"{{address}}" is not an address.', { address }));
      const isDraft = DRAFTS.includes(url.protocol);
      if (!isDraft && !PAGES.includes(url.protocol)) {
        throw new Error(t('Addresses that begin with "{{start}}" can\'t be opened.', { start: url.protocol }));
      }
      // A second page of the app would replace this one, and handle the requests in its URL.
      if (leadsHere(url)) throw new Error(t('This address leads to Veyra itself.'));
      // Phones show the other program over the app. In a frame the browser would refuse it, and end the app.
      if (isDraft && self === top) return void location.assign(url);
      // Browsers open windows only shortly after a touch.
      if (openWindow(url)) return;
      const buttons = [{ text: t('Cancel'), style: 'cancel' as const }, { text: t('Open') }];
      const [title, place] = isDraft ? [t('Open'), url.pathname] : [t('Open Page'), url.host];
      if ((await alerts.show(title, place, buttons, { cancelable: true })) === 1) openWindow(url);
    },
  };
}

/** The page has an address for each name of this computer. */
const leadsHere = (url: URL) => url.port === location.port && OWN_HOSTS.includes(url.hostname);

/** Also for mail: where the mail program is a web page, it would replace the app in this window. */
function openWindow(url: URL): boolean {
  const opened = window.open(url, '_blank');
  if (!opened) return false;
  opened.opener = null;
  // Some browsers leave an empty window behind when another program has opened.
  if (DRAFTS.includes(url.protocol)) addEventListener('focus', () => closeIfEmpty(opened), { once: true });
  return true;
}

function closeIfEmpty(opened: Window): void {
  try {
    if (opened.location.href === 'about:blank') opened.close();
  } catch {
    // The page of another site can't be read.
  }
}
