import { serveWorkerCalls } from '../BackgroundWorker.ts';
import * as operations from './taggerOperations.ts';

serveWorkerCalls(operations);
