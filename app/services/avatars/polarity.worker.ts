/*
 * Lets other threads call the functions of `comparePolarity.ts` by name.
 */
import { serveWorkerCalls } from '../utils/BackgroundWorker.ts';
import * as operations from './comparePolarity.ts';

serveWorkerCalls(operations);
