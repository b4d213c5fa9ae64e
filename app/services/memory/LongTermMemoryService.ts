import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH, LTM_SUMMARISER_PATH } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { CONVO_KG_TASK_ID_PREFIX, CONVO_SUMMARY_TASK_ID_PREFIX } from '../tasks/taskIds.ts';

export const LTM_KG_MODEL = `${LTM_PATH}/gemma3-270m-knowledge-graph-Q8_0.gguf`;

/** Levels of a character's vectors: raw texts, summaries and a third that only gets cleared. */
const VECTOR_LEVELS = ['l0', 'l1', 'l2'];

/** What characters remember of earlier conversations. */
export class LongTermMemoryService {
  static isSummariserDownloaded(): Promise<boolean> {
    return phone.files.exists(LTM_SUMMARISER_PATH);
  }

  static isKgModelDownloaded(): Promise<boolean> {
    return phone.files.exists(LTM_KG_MODEL);
  }

  /** The character's vectors, its memories and its impression of the user. */
  static async forgetAllByCharacterId(characterId: string): Promise<void> {
    await Promise.all(VECTOR_LEVELS.map((level) => phone.files.delete(`${LTM_PATH}/${characterId}_${level}.vvdb`)));
    const database = await Database.getInstance();
    await database.MEMORY.deleteAllMemoriesByCharacterId(characterId);
    await database.deleteCharImpressionByCharacterId(characterId);
  }

  /** Memories that hold nothing, and the queued jobs that would fill them. */
  static async deleteAllEmptyMemories(): Promise<void> {
    const database = await Database.getInstance();
    await database.MEMORY.deleteEmptyMemories();
    await TaskMgrService.removePendingTasks(CONVO_SUMMARY_TASK_ID_PREFIX);
    await TaskMgrService.removePendingTasks(CONVO_KG_TASK_ID_PREFIX);
  }
}
