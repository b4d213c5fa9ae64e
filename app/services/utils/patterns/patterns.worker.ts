import { serveWorkerCalls } from '../BackgroundWorker.ts';
import * as operations from './patternOperations.ts';

serveWorkerCalls(operations);
