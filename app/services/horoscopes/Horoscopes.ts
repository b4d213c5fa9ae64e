import { createStore } from 'zustand/vanilla';
import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { tellError, translateError } from '../utils/alerts.ts';
import { type Horoscope, readHoroscopes } from './Horoscope.ts';
import { hasMorningNotice, setMorningNotice } from './morningNotice.ts';

interface HoroscopesState {
  isBusy: boolean;
  error: string | null;
  /** Null until they are loaded. */
  pages: Horoscope[] | null;
  /** The day of their texts. */
  date: Date;
  notifies: boolean;
}

const SIGN_KEY = 'user-zodiac-sign';
/** A page that stays visible for this long is stored as the user's sign. */
const OWN_SIGN_AFTER_MS = 1000;
const NEW_DAY_CHECK_MS = 60_000;

/** Today's horoscopes. The user's own sign comes first. */
export class Horoscopes {
  readonly state = createStore<HoroscopesState>(() => ({
    isBusy: true,
    error: null,
    pages: null,
    date: new Date(),
    notifies: false,
  }));
  private ownSignTimer: ReturnType<typeof setTimeout> | undefined;
  /** Of the last attempt. */
  private loadedOn = '';

  /** While the screen is shown: loads the texts, and those of each new day when the user looks at them. */
  follow(): () => void {
    const look = async () => {
      const isSeen = (await phone.appState.current()) === 'active';
      if (isSeen && this.loadedOn !== new Date().toDateString()) await this.load();
    };
    void look();
    const stop = phone.appState.on('change', look);
    const timer = setInterval(look, NEW_DAY_CHECK_MS);
    return () => {
      stop();
      clearInterval(timer);
    };
  }

  async load(): Promise<void> {
    const date = new Date();
    this.loadedOn = date.toDateString();
    this.state.setState({ isBusy: true, error: null });
    try {
      const pages = await readHoroscopes();
      const [own, notifies] = await Promise.all([phone.store.get(SIGN_KEY), hasMorningNotice()]);
      const isOwn = ({ sign }: Horoscope) => sign === own;
      this.state.setState({ pages: pages.sort((a, b) => Number(isOwn(b)) - Number(isOwn(a))), date, notifies });
    } catch (error) {
      this.state.setState({ error: translateError(error) });
    } finally {
      this.state.setState({ isBusy: false });
    }
  }

  /** Called with the visible page, and without a page when the screen closes. */
  onPageShown(page?: Horoscope): void {
    clearTimeout(this.ownSignTimer);
    if (!page) return;
    this.ownSignTimer = setTimeout(() => phone.store.set(SIGN_KEY, page.sign).catch(console.error), OWN_SIGN_AFTER_MS);
  }

  /** Changes run one after another, because the first one may be waiting for a permission. */
  toggleHoroscopeNotifications(notifies: boolean): Promise<void> {
    this.state.setState({ notifies });
    return inTurn(this, () => this.changeNotice(notifies));
  }

  private async changeNotice(notifies: boolean): Promise<void> {
    try {
      await setMorningNotice(notifies);
    } catch (error) {
      this.state.setState({ notifies: !notifies });
      tellError(error);
    }
  }
}
