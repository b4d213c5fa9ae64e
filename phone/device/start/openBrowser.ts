import { spawn } from 'node:child_process';

/** The start closes what the device writes to others. What the user saves in his browser is his own affair. */
const usualMask = process.umask();

export function openBrowser(address: string): void {
  const [command, ...args] =
    process.platform === 'darwin'
      ? ['open', address]
      : process.platform === 'win32'
        ? ['cmd', '/c', 'start', '', address]
        : ['xdg-open', address];
  const ownMask = process.umask(usualMask);
  // Without a browser to open, the printed address serves.
  spawn(command as string, args, { detached: true, stdio: 'ignore' })
    .on('error', () => {})
    .unref();
  process.umask(ownMask);
}
