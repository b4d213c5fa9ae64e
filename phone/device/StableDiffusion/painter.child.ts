/*
 * Serves painting and enlarging as the two operations of a process of their own. Each order gets
 * this process's thread count and reports its progress through `report`, and a failure for lack of
 * memory or disk space is reworded before it reaches the caller.
 */
import { availableParallelism } from 'node:os';
import { giveWay } from '../shared/background.ts';
import { report, serveProcess } from '../shared/serveProcess.ts';
import { type EnlargeOrder, enlargePicture } from './enlargePicture.ts';
import { type PictureOrder, paintPicture } from './paintPicture.ts';

/** More threads aren't faster, and chats need some cores too. */
const threads = Math.ceil(availableParallelism() / 2);

const operations = {
  paint: (order: Omit<PictureOrder, 'threads'>) => plainly(paintPicture({ ...order, threads }, report)),
  enlarge: (order: Omit<EnlargeOrder, 'threads'>) => plainly(enlargePicture({ ...order, threads }, report)),
};

export type PainterProcess = typeof operations;

/**
 * Works on the rejected promise, so a message that matches neither pattern is passed on as the
 * same error object.
 */
function plainly(work: Promise<void>): Promise<void> {
  return work.catch((error: Error) => {
    if (/alloc|out of memory/i.test(error.message)) throw new Error('There is not enough memory for this picture.');
    if (/no space left/i.test(error.message)) throw new Error('No space left');
    throw error;
  });
}

giveWay();
serveProcess(operations);
