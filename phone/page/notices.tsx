import { t } from '../../design/translation.ts';
import type { Files } from '../ports/files.ts';
import { inTurn } from '../ports/inTurn.ts';
import type { Notices, ShownNotice } from '../ports/notices.ts';
import type { NoticesPageSide } from '../ports/pageSide.ts';
import { activity } from './activity.ts';
import { awaitsAnswer, bodyOf, isAlarm } from './alarms.ts';
import { connection } from './connection.ts';
import { Banners } from './dialogs/Banners.tsx';
import { type Overlay, overlay } from './dialogs/overlay.tsx';
import { overridePort } from './overridePort.ts';
import { serviceWorker } from './serviceWorker.ts';
import { ring } from './sound/ring.ts';

/** How long a notice stays when it shows inside the page. */
const BANNER_MS = 7000;
const MOST_BANNERS = 3;
/** Alarms that are later than this don't ring any more. */
const LATEST_RING_MS = 10 * 60_000;
const REMINDER_RING_MS = 4000;
const APP_ICON = '/assets/app-icon-192.png';

/** Shows the device's notices: as the browser's own, or inside the page where those aren't allowed. */
export function createNotices(device: Notices & NoticesPageSide, files: Files): Notices {
  const press = async (id: string) => {
    // Another page has taken over. The press was meant for the app, so this page becomes the app again.
    if (connection.state === 'replaced') return location.replace(`/?notice=${encodeURIComponent(id)}`);
    await connection.ready();
    await device.pressed(id);
  };
  const dismiss = async (id: string) => {
    await connection.ready();
    await device.dismissed(id);
  };
  // If the connection is lost, the notice is shown again later.
  const tellSeen = (id: string) => device.seen(id).catch(() => {});
  const banners = new BannerStack({ press, dismiss, tellSeen });
  let tellLock = () => {};
  const knowsLock = new Promise<void>((resolve) => {
    tellLock = resolve;
  });
  // In turn: a notice that is gone at once must not appear after all.
  device.on('show', ({ notice: sent, silent }) =>
    inTurn(banners, async () => {
      const notice = translated(sent);
      await knowsLock;
      const worker = isAllowed() ? await serviceWorker() : undefined;
      const icon = await iconOf(notice, files);
      // Quiet notices only report progress. They aren't shown while the app is locked.
      if (worker && banners.isLocked && silent) return;
      if (worker) await showOutside(worker, banners.covered({ notice, icon }), silent);
      // Quiet notices don't cover the app.
      else if (!silent && !awaitsAnswer(notice)) return banners.add({ notice, icon });
      if (awaitsAnswer(notice)) banners.add({ notice, icon });
      else await tellSeen(notice.id);
    }),
  );
  device.on('hide', ({ id }) =>
    inTurn(banners, async () => {
      banners.remove(id);
      const worker = isAllowed() ? await serviceWorker() : undefined;
      for (const shown of (await worker?.getNotifications({ tag: id })) ?? []) shown.close();
    }),
  );
  navigator.serviceWorker?.addEventListener(
    'message',
    ({ data }: MessageEvent<{ pressed?: string; dismissed?: string }>) => {
      if (data.pressed) press(data.pressed);
      if (data.dismissed) dismiss(data.dismissed);
    },
  );
  // The other window shows them now.
  connection.on('change', (state) => state === 'replaced' && banners.clear());
  return overridePort<Notices>(device, {
    async setLocked(isLocked) {
      banners.setLocked(isLocked);
      tellLock();
    },
  });
}

/** The device itself writes these notices, in English. */
const DEVICE_TITLES: Partial<Record<string, () => string>> = {
  reply: () => t('Veyra is thinking'),
  tasks: () => t('Veyra is working on her tasks'),
  download: () => t('Downloading...'),
};

const translated = (notice: ShownNotice): ShownNotice => ({
  ...notice,
  title: DEVICE_TITLES[notice.category ?? '']?.() ?? notice.title,
});

const isAllowed = () => 'Notification' in globalThis && Notification.permission === 'granted';

/** The service worker's notices remain when the page is closed. Pressing one opens the page again. */
const showOutside = (worker: ServiceWorkerRegistration, { notice, icon }: Banner, silent: boolean) =>
  worker.showNotification(notice.title, {
    body: bodyOf(notice),
    icon,
    silent,
    tag: notice.id,
    requireInteraction: awaitsAnswer(notice),
  });

async function iconOf({ largeIcon }: ShownNotice, files: Files): Promise<string> {
  if (!largeIcon) return APP_ICON;
  if (/^(data|https?):/.test(largeIcon)) return largeIcon;
  if (!/^(\/|file:|content:)/.test(largeIcon)) return `/assets/${largeIcon}`;
  return files.url(largeIcon).catch(() => APP_ICON);
}

export interface Banner {
  notice: ShownNotice;
  icon: string;
}

class BannerStack {
  private banners: Banner[] = [];
  isLocked = true;
  /** Alarms and reminders that were answered while the app was locked. Nobody could read what they were for. */
  private readonly unread = new Map<string, Banner>();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private shown: Overlay | undefined;
  private readonly ringing = new Set<string>();
  private stopRinging: (() => void) | undefined;

  constructor(private readonly answers: Record<'press' | 'dismiss' | 'tellSeen', (id: string) => void>) {
    // Nobody sees them while the page is hidden, so their time begins when it is back.
    activity.on('change', () => {
      for (const { notice } of this.banners) this.count(notice.id);
    });
    // Open dialogs keep the focus, so the keyboard can't reach the button.
    addEventListener('keydown', (event) => this.stopWithKey(event), { capture: true });
  }

  add(banner: Banner): void {
    const { id, time = 0 } = banner.notice;
    this.unread.delete(id);
    if (awaitsAnswer(banner.notice) && Date.now() - time < LATEST_RING_MS) this.ring(banner.notice);
    const all = [...this.banners.filter((other) => other.notice.id !== id), banner];
    const lasting = all.filter(({ notice }) => awaitsAnswer(notice));
    const others = all.filter(({ notice }) => !awaitsAnswer(notice));
    // Those without space haven't been seen.
    for (const { notice } of others.slice(0, -MOST_BANNERS)) clearTimeout(this.timers.get(notice.id));
    this.banners = [...others.slice(-MOST_BANNERS), ...lasting];
    this.count(id);
    this.draw();
  }

  setLocked(isLocked: boolean): void {
    if (isLocked === this.isLocked) return;
    this.isLocked = isLocked;
    if (!isLocked) {
      this.banners.push(...this.unread.values());
      this.unread.clear();
    }
    this.draw();
  }

  /** While the app is locked, without its text and the face of whoever wrote it. */
  covered(banner: Banner): Banner {
    const { id, channelId, category, time } = banner.notice;
    if (!this.isLocked) return banner;
    if (awaitsAnswer(banner.notice)) {
      const title = isAlarm(banner.notice) ? t('Alarm') : t('Reminder');
      return { notice: { id, channelId, category, time, title }, icon: APP_ICON };
    }
    return { notice: { id, channelId, title: 'Veyra', body: t('You have a new message.') }, icon: APP_ICON };
  }

  remove(id: string): void {
    clearTimeout(this.timers.get(id));
    this.timers.delete(id);
    this.ringing.delete(id);
    this.banners = this.banners.filter((banner) => banner.notice.id !== id);
    this.draw();
  }

  private ring(notice: ShownNotice): void {
    this.ringing.add(notice.id);
    if (isAlarm(notice)) return;
    setTimeout(() => {
      this.ringing.delete(notice.id);
      this.draw();
    }, REMINDER_RING_MS);
  }

  clear(): void {
    for (const { notice } of this.banners) this.remove(notice.id);
  }

  private stopWithKey(event: KeyboardEvent): void {
    const ringing = this.banners.findLast(({ notice }) => isAlarm(notice) && this.ringing.has(notice.id));
    if (event.key !== 'Escape' || !ringing) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    this.answer(ringing, 'dismiss');
  }

  /** Removed first, so that an alarm also stops ringing if the device doesn't answer. */
  private answer(banner: Banner, how: 'press' | 'dismiss'): void {
    const { id } = banner.notice;
    this.remove(id);
    if (this.isLocked && awaitsAnswer(banner.notice)) this.unread.set(id, banner);
    this.answers[how](id);
  }

  private count(id: string): void {
    clearTimeout(this.timers.get(id));
    if (activity.now !== 'active' || this.banners.some(({ notice }) => notice.id === id && awaitsAnswer(notice)))
      return;
    const timer = setTimeout(() => {
      this.remove(id);
      this.answers.tellSeen(id);
    }, BANNER_MS);
    this.timers.set(id, timer);
  }

  private draw(): void {
    if (this.ringing.size) this.stopRinging ??= ring();
    else {
      this.stopRinging?.();
      this.stopRinging = undefined;
    }
    if (!this.banners.length) {
      this.shown?.close();
      this.shown = undefined;
      return;
    }
    const answerWith = (how: 'press' | 'dismiss') => (id: string) => {
      const banner = this.banners.find(({ notice }) => notice.id === id);
      if (banner) this.answer(banner, how);
    };
    const banners = this.banners.map((banner) => this.covered(banner));
    const element = <Banners banners={banners} onPress={answerWith('press')} onDismiss={answerWith('dismiss')} />;
    if (this.shown) this.shown.update(element);
    else this.shown = overlay(element);
  }
}
