import { DREAM_APP, LONG_TERM_MEMORY_APP, REFERENCES_APP, TASKMANAGER_APP } from '../../models/apps/VEYRA_APPS.ts';
import {
  CHAR_IMPRESSION_TASK_ID_PREFIX,
  CONVO_KG_TASK_ID_PREFIX,
  CONVO_SUMMARY_TASK_ID_PREFIX,
  DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX,
  DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX,
  REFERENCE_DOC_SUMMARY_TASK_PREFIX,
  TASKER_INFER_TASK_ID_PREFIX,
} from './taskIds.ts';

export interface TaskBucket {
  key: string;
  name: string;
  icon: string;
  /** Prefixes of the task ids. Only tasks with the first one can be run together. */
  prefixes: readonly string[];
}

const MISC: TaskBucket = { key: 'misc', name: 'Misc', icon: TASKMANAGER_APP.icon, prefixes: [] };

/** Each task belongs to one bucket. */
export const TASK_BUCKETS: readonly TaskBucket[] = [
  {
    key: 'ltm_summary',
    name: 'LTM Summary',
    icon: LONG_TERM_MEMORY_APP.icon,
    prefixes: [CONVO_SUMMARY_TASK_ID_PREFIX],
  },
  {
    key: 'ltm_kg',
    name: 'LTM Knowledge Graphs',
    icon: LONG_TERM_MEMORY_APP.icon,
    prefixes: [CONVO_KG_TASK_ID_PREFIX],
  },
  {
    key: 'ltm_impression',
    name: 'LTM Impressions',
    icon: LONG_TERM_MEMORY_APP.icon,
    prefixes: [CHAR_IMPRESSION_TASK_ID_PREFIX],
  },
  {
    key: 'dream',
    name: 'Dream',
    icon: DREAM_APP.icon,
    prefixes: [DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX, DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX],
  },
  { key: 'pdf', name: 'PDF Digest', icon: REFERENCES_APP.icon, prefixes: [REFERENCE_DOC_SUMMARY_TASK_PREFIX] },
  { key: 'tasker', name: 'Tasker', icon: TASKMANAGER_APP.thumbnail, prefixes: [TASKER_INFER_TASK_ID_PREFIX] },
  MISC,
];

export function bucketOf(id: string): TaskBucket {
  return TASK_BUCKETS.find(({ prefixes }) => prefixes.some((prefix) => id.startsWith(prefix))) ?? MISC;
}
