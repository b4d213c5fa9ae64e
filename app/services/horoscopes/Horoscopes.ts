import { createStore } from 'zustand/vanilla';
import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { messageOf } from '../utils/errors.ts';
import { type Horoscope, readHoroscopes } from './Horoscope.ts';
import { hasMorningNotice, setMorningNotice } from './morningNotice.ts';

interface HoroscopesState {
  isBusy: boolean;
  error: string | null;
  /** Null until they have come. */
  pages: Horoscope[] | null;
  notifies: boolean;
}

const SIGN_KEY = 'user-zodiac-sign';
/** Whoever rests on a page for so long has found his sign. */
const REST_MS = 1000;

/** Today's horoscopes, the user's own sign first. */
export class Horoscopes {
  readonly state = createStore<HoroscopesState>(() => ({ isBusy: true, error: null, pages: null, notifies: false }));
  private resting: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly t: (text: string) => string) {}

  async load(): Promise<void> {
    try {
      const pages = await readHoroscopes();
      const [own, notifies] = await Promise.all([phone.store.get(SIGN_KEY), hasMorningNotice()]);
      const isOwn = ({ sign }: Horoscope) => sign === own;
      this.state.setState({ pages: pages.sort((a, b) => Number(isOwn(b)) - Number(isOwn(a))), notifies });
    } catch (error) {
      this.state.setState({ error: messageOf(error) });
    } finally {
      this.state.setState({ isBusy: false });
    }
  }

  /** This page has come into view; without one, the screen closes. */
  look(page?: Horoscope): void {
    clearTimeout(this.resting);
    if (!page) return;
    this.resting = setTimeout(() => phone.store.set(SIGN_KEY, page.sign).catch(console.error), REST_MS);
  }

  /** One change after the other: the first may still wait for a permission. */
  toggleHoroscopeNotifications(notifies: boolean): Promise<void> {
    this.state.setState({ notifies });
    return inTurn(this, () => this.changeNotice(notifies));
  }

  private async changeNotice(notifies: boolean): Promise<void> {
    try {
      await setMorningNotice(notifies);
    } catch (error) {
      this.state.setState({ notifies: !notifies });
      phone.alerts.show(this.t('Error'), messageOf(error)).catch(console.error);
    }
  }
}
