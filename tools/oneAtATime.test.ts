import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { expect, it, onTestFinished } from 'vitest';

const module = JSON.stringify(new URL('oneAtATime.mjs', import.meta.url).href);
const work = `
  import { oneAtATime } from ${module};
  await oneAtATime(() => new Promise((resolve) => {
    console.log('my turn');
    process.stdin.once('data', resolve);
  }));
  process.exit();`;

function start() {
  const child = spawn(process.execPath, ['--input-type=module', '-e', work], { stdio: ['pipe', 'pipe', 'inherit'] });
  onTestFinished(() => void child.kill('SIGKILL'));
  const lines: string[] = [];
  createInterface({ input: child.stdout }).on('line', (line) => lines.push(line));
  return { child, lines };
}

it('lets the next start go on when the one at work is done, or was killed', async () => {
  const first = start();
  await expect.poll(() => first.lines).toEqual(['my turn']);
  const second = start();
  await expect.poll(() => second.lines).toEqual([expect.stringContaining('Waiting for it')]);
  first.child.kill('SIGKILL');
  await expect.poll(() => second.lines.at(-1)).toBe('my turn');
  const third = start();
  await expect.poll(() => third.lines.length).toBe(1);
  second.child.stdin.write('done\n');
  await once(second.child, 'exit');
  await expect.poll(() => third.lines.at(-1)).toBe('my turn');
});
