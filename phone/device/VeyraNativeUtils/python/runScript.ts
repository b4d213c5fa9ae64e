/*
 * Hands one script to an interpreter process that is already started, and gathers what it prints
 * until that process closes. Text comes through the output pipe, the script's error as a message.
 * Three limits watch the run meanwhile, and whichever is exceeded kills the child, so that every
 * run ends on the same path.
 */
import type { ChildProcess } from 'node:child_process';
import { usageOf } from '../../monitor/processUsage.ts';
import type { ScriptAnswer, ScriptOrder } from './python.child.ts';

const WATCH_EVERY_MS = 250;

export interface ScriptLimits {
  seconds: number;
  megabytes: number;
  printedBytes: number;
}

/** Gives what the script printed. Its error comes behind that, as in a terminal. */
export async function runScript(child: ChildProcess, order: ScriptOrder, limits: ScriptLimits): Promise<string> {
  const printed: Buffer[] = [];
  let room = limits.printedBytes;
  let answer: ScriptAnswer = { error: 'The interpreter has stopped unexpectedly.' };
  let reason = '';
  const breakOff = (excess: string) => {
    // The first reason stays, since more output or another limit can follow before the child is
    // gone.
    reason ||= `The script was ended: it ${excess}.`;
    child.kill('SIGKILL');
  };

  child.stdout?.on('data', (bytes: Buffer) => {
    // With 300 bytes of room, a chunk of 500 is cut to 300; later chunks add nothing.
    printed.push(bytes.subarray(0, room));
    room = Math.max(room - bytes.length, 0);
    if (!room) breakOff(`printed more than ${limits.printedBytes / 1000} KB`);
  });
  child.on('message', (message) => {
    answer = message as ScriptAnswer;
  });
  const clock = setTimeout(() => breakOff(`took longer than ${limits.seconds} seconds`), limits.seconds * 1000);
  const watch = setInterval(async () => {
    const [usage] = await usageOf([Number(child.pid)]);
    if (usage && usage.memoryBytes > limits.megabytes * 1e6)
      breakOff(`needed more than ${limits.megabytes} MB of memory`);
  }, WATCH_EVERY_MS);
  // Unlike `exit`, `close` waits for the output pipes, so no text is missing.
  const ended = new Promise((resolve) => child.once('close', resolve));
  child.send(order, () => {});
  await ended;
  clearTimeout(clock);
  clearInterval(watch);

  const text = Buffer.concat(printed).toString();
  const error = reason || answer.error;
  if (error) throw new Error(text && !text.endsWith('\n') ? `${text}\n${error}` : text + error);
  return text;
}
