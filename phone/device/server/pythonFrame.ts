import { createHash } from 'node:crypto';

/** The path of the frame in which Python scripts run. */
export const PYTHON_FRAME = '/python/frame.html';

/**
 * Allows only the frame's own script, and workers that it creates from data. Forbids all connections, also for the
 * workers. It contains a hash instead of 'self', because scripts could otherwise send data to this server as the
 * address of a script.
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
