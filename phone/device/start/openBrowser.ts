import { spawn } from 'node:child_process';

/** The device restricts access to its files. The browser keeps the user's usual file permissions. */
const usualMask = process.umask();

export function openBrowser(address: string): void {
  const [command, ...args] =
    process.platform === 'darwin'
      ? ['open', address]
      : process.platform === 'win32'
        ? ['cmd', '/c', 'start', '', address]
        : ['xdg-open', address];
  const ownMask = process.umask(usualMask);
  // If this fails, the user can open the printed address.
  spawn(command as string, args, { detached: true, stdio: 'ignore' })
    .on('error', () => {})
    .unref();
  process.umask(ownMask);
}
