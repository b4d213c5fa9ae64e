/*
 * Runs in the worker of askReader and answers its calls with the document operations.
 */
import { serveWorkerCalls } from '../../utils/BackgroundWorker.ts';
import * as operations from './documentOperations.ts';

serveWorkerCalls(operations);
