import { createHash } from 'node:crypto';

/** The page's address of the frame in which Python scripts run. */
export const PYTHON_FRAME = '/python/frame.html';

/**
 * Nothing but the frame's own lines, and workers made of bytes that it was given. No connection of any kind: the workers
 * are bound by this as well. With 'self' in place of the hash, a script could send texts here as addresses of scripts.
 */
export function framePolicy(html: string): string {
  const [, script = ''] = /<script>([\s\S]*)<\/script>/.exec(html) ?? [];
  const hash = createHash('sha256').update(script).digest('base64');
  return [
    'sandbox allow-scripts',
    "default-src 'none'",
    `script-src 'sha256-${hash}' 'wasm-unsafe-eval'`,
    'worker-src blob:',
    "frame-ancestors 'self'",
  ].join('; ');
}
