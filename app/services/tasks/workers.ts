/** What background work calls of other services. An operation is there once its service has it. */
import type { Memory } from '../database/DBMemoryService.ts';
import { DreamService } from '../memory/DreamService.ts';
import { LongTermMemoryService } from '../memory/LongTermMemoryService.ts';
import { ReferenceService } from '../references/ReferenceService.ts';
import { TaskMgrService } from './TaskMgrService.ts';

/** A model job of the background queue. */
export interface TaskRecord {
  id: string;
  type: 'summarise' | 'infer';
  note: string;
  inputJSON: string;
  queuePosition: number;
  timeTakenMs: number;
}

type Progress = (text: string) => void;

interface TaskQueue {
  readonly backgroundTasksEnabled: boolean;
  kickOffBackgroundTaskQueue?(): Promise<void>;
  runBackgroundTaskQueue?(max?: number): Promise<void>;
  queueTask?(task: TaskRecord, runNow?: boolean): Promise<void>;
}

interface MemoryWorker {
  forgetAllByCharacterId(characterId: string): Promise<void>;
  runMemoryProcess?(executeNow?: boolean, progress?: Progress, limit?: number): Promise<void>;
  remember?(memory: Memory): Promise<Memory>;
}

interface DreamWorker {
  appendUnreadMsgToSession(unreadId: number): Promise<void>;
  scheduleDreams?(executeNow: boolean, progress?: Progress): Promise<void>;
}

interface ReferenceWorker {
  deleteAllLorebookTasks(): Promise<void>;
  /** True when it queued new work. */
  runDigestProcess?(documentId: number, executeNow: boolean, progress?: undefined, limit?: number): Promise<boolean>;
}

export const taskQueue: TaskQueue = TaskMgrService;
export const memories: MemoryWorker = LongTermMemoryService;
export const dreams: DreamWorker = DreamService;
export const references: ReferenceWorker = ReferenceService;
