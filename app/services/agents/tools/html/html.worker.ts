import { serveWorkerCalls } from '../../../utils/BackgroundWorker.ts';
import * as operations from './htmlOperations.ts';

serveWorkerCalls(operations);
