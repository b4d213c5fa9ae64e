import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const project = fileURLToPath(new URL('..', import.meta.url));
/** Each copy of the project starts with a different port. */
const FIRST_PORT = 20_000 + (createHash('sha256').update(project).digest().readUInt16BE() % 10_000);
const ANSWER_TIMEOUT_MS = 5000;

/**
 * Only one program at a time installs packages or builds. The lock is a port that the program listens on: the system
 * releases it when the process ends.
 */
export async function oneAtATime(work) {
  const waiting = new Set();
  const server = createServer((socket) => {
    waiting.add(socket);
    socket.on('error', () => {}).write(project);
  });
  let port = FIRST_PORT;
  for (;;) {
    const refusal = await listen(server, port);
    if (!refusal) break;
    if (refusal !== 'EADDRINUSE' || !(await endOfTurn(port))) port++;
  }
  try {
    return await work();
  } finally {
    server.close();
    for (const socket of waiting) socket.destroy();
  }
}

const listen = (server, port) =>
  new Promise((resolve) => {
    const refuse = ({ code }) => resolve(code);
    server.once('error', refuse).listen(port, '127.0.0.1', () => {
      server.off('error', refuse);
      resolve(undefined);
    });
  });

/** Waits until the port's owner is done. False when the port belongs to an unrelated program. */
async function endOfTurn(port) {
  const holder = await new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1');
    let said = '';
    socket
      .on('data', (bytes) => {
        said += bytes;
        if (said !== project) return;
        socket.setTimeout(0);
        console.log('Veyra is just being installed or built by another start. Waiting for it …');
      })
      .setTimeout(ANSWER_TIMEOUT_MS, () => socket.destroy())
      // The owner has just ended.
      .on('error', () => resolve(project))
      .on('close', () => resolve(said));
  });
  await wait(100);
  return holder === project;
}
