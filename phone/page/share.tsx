/*
 * Shares texts and files through the browser's share sheet. The page's own sheet takes over where
 * the browser has none, can't share this content or refuses the call. Files are read completely
 * before the browser's sheet opens. `shared` is false when the user cancels.
 */
import { t } from '../../design/translation.ts';
import type { Clipboard } from '../ports/clipboard.ts';
import type { Files } from '../ports/files.ts';
import type { Share } from '../ports/share.ts';
import { ask } from './dialogs/overlay.tsx';
import { ShareSheet } from './dialogs/ShareSheet.tsx';
import { download } from './download.ts';

type Content = Parameters<Share['open']>[0];

export function createShare(files: Files, clipboard: Clipboard): Share {
  /** The page's own share sheet, for browsers without one. */
  const openOwn = async ({ path, message, title }: Content): Promise<boolean> => {
    // Empty for a plain text; the sheet then shows the message instead.
    const name = path ? nameOf(path) : '';
    const choice = await ask<'download' | 'copy' | null>((answer) => (
      <ShareSheet title={title || t('Share')} what={name || message || ''} {...{ path, message }} onChoose={answer} />
    ));
    if (choice === 'download' && path) download(await files.url(path), name);
    if (choice === 'copy') await clipboard.setText(message ?? '');
    // Null is the answer for no choice, and counts as not shared.
    return choice !== null;
  };

  return {
    isAvailable: async () => true,
    async open(content) {
      if (!navigator.share) return { shared: await openOwn(content) };
      try {
        const data = await shareData(files, content);
        // Asked with the finished data, because browsers may accept texts but not every file.
        if (!navigator.canShare?.(data)) return { shared: await openOwn(content) };
        await navigator.share(data);
        return { shared: true };
      } catch (error) {
        const { name } = error as Error;
        // The user closed the browser's sheet. That is an answer and not a failure.
        if (name === 'AbortError') return { shared: false };
        // Reading a large file took so long that the browser no longer accepts the touch.
        if (name === 'NotAllowedError') return { shared: await openOwn(content) };
        // Other errors, such as that of a file that doesn't exist, reach the caller.
        throw error;
      }
    },
  };
}

/**
 * The last part that isn't empty: `/photos/cat.png` gives `cat.png`, and `/photos/` gives
 * `photos`.
 */
const nameOf = (path: string) => path.split('/').findLast(Boolean) ?? path;

async function shareData(files: Files, { path, message, title, type }: Content): Promise<ShareData> {
  const data: ShareData = { title, text: message };
  if (!path) return data;
  const response = await fetch(await files.url(path));
  if (!response.ok) throw new Error(t('{{file}} does not exist', { file: nameOf(path) }));
  const content = await response.blob();
  // The caller's type wins over the one that came with the content.
  return { ...data, files: [new File([content], nameOf(path), { type: type ?? content.type })] };
}
