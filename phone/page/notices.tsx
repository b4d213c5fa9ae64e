import type { Files } from '../ports/files.ts';
import type { Notices, ShownNotice } from '../ports/notices.ts';
import type { NoticesPageSide } from '../ports/pageSide.ts';
import { activity } from './activity.ts';
import { connection } from './connection.ts';
import { Banners } from './dialogs/Banners.tsx';
import { type Overlay, overlay } from './dialogs/overlay.tsx';
import { turns } from './inTurn.ts';
import { over } from './port.ts';
import { serviceWorker } from './serviceWorker.ts';

/** How long a notice stays when it shows inside the page. */
const BANNER_MS = 7000;
const MOST_BANNERS = 3;
const APP_ICON = '/assets/app-icon-192.png';

/** Shows the device's notices: as the browser's own, or inside the page where those aren't allowed. */
export function createNotices(device: Notices & NoticesPageSide, files: Files): Notices {
  const press = async (id: string) => {
    // Another page is the app now. The press was meant for the app, so it comes back here.
    if (connection.state === 'replaced') return location.replace(`/?notice=${encodeURIComponent(id)}`);
    await connection.ready();
    await device.pressed(id);
  };
  const dismiss = async (id: string) => {
    await connection.ready();
    await device.dismissed(id);
  };
  // A lost connection loses this too, and the notice shows once more.
  const tellSeen = (id: string) => device.seen(id).catch(() => {});
  const banners = new BannerStack({ press, dismiss, tellSeen });
  let tellLock = () => {};
  const knowsLock = new Promise<void>((resolve) => {
    tellLock = resolve;
  });
  /** A notice that is gone at once must not appear after all. */
  const inTurn = turns();
  device.on('show', ({ notice, silent }) =>
    inTurn(async () => {
      await knowsLock;
      const worker = isAllowed() ? await serviceWorker() : undefined;
      const icon = await iconOf(notice, files);
      // What is only progress can wait for the user.
      if (worker && banners.isLocked && silent) return;
      if (worker) await showOutside(worker, banners.covered({ notice, icon }), silent);
      // A quiet notice doesn't push itself over what the user is doing.
      else if (!silent) return banners.add({ notice, icon });
      await tellSeen(notice.id);
    }),
  );
  device.on('hide', ({ id }) =>
    inTurn(async () => {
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
  return over<Notices>(device, {
    async setLocked(isLocked) {
      banners.setLocked(isLocked);
      tellLock();
    },
  });
}

const isAllowed = () => 'Notification' in globalThis && Notification.permission === 'granted';

/** Notices of the service worker outlast the page: a press on one opens it again. */
const showOutside = (worker: ServiceWorkerRegistration, { notice, icon }: Banner, silent: boolean) =>
  worker.showNotification(notice.title, { body: notice.body, icon, silent, tag: notice.id });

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
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private shown: Overlay | undefined;

  constructor(private readonly answers: Record<'press' | 'dismiss' | 'tellSeen', (id: string) => void>) {
    // Nobody sees them while the page is hidden, so their time begins when it is back.
    activity.on('change', () => {
      for (const { notice } of this.banners) this.count(notice.id);
    });
  }

  add(banner: Banner): void {
    const { id } = banner.notice;
    const all = [...this.banners.filter((other) => other.notice.id !== id), banner];
    // Those that find no room weren't seen.
    for (const { notice } of all.slice(0, -MOST_BANNERS)) clearTimeout(this.timers.get(notice.id));
    this.banners = all.slice(-MOST_BANNERS);
    this.count(id);
    this.draw();
  }

  setLocked(isLocked: boolean): void {
    if (isLocked === this.isLocked) return;
    this.isLocked = isLocked;
    this.draw();
  }

  /** While the app is locked, without its text and the face of whoever wrote it. */
  covered(banner: Banner): Banner {
    const { id, channelId } = banner.notice;
    if (!this.isLocked) return banner;
    return { notice: { id, channelId, title: 'Veyra', body: 'You have a new message.' }, icon: APP_ICON };
  }

  remove(id: string): void {
    clearTimeout(this.timers.get(id));
    this.timers.delete(id);
    this.banners = this.banners.filter((banner) => banner.notice.id !== id);
    this.draw();
  }

  private count(id: string): void {
    clearTimeout(this.timers.get(id));
    if (activity.now !== 'active') return;
    const timer = setTimeout(() => {
      this.remove(id);
      this.answers.tellSeen(id);
    }, BANNER_MS);
    this.timers.set(id, timer);
  }

  private draw(): void {
    if (!this.banners.length) {
      this.shown?.close();
      this.shown = undefined;
      return;
    }
    const { press, dismiss } = this.answers;
    const banners = this.banners.map((banner) => this.covered(banner));
    const element = <Banners banners={banners} onPress={press} onDismiss={dismiss} />;
    if (this.shown) this.shown.update(element);
    else this.shown = overlay(element);
  }
}
