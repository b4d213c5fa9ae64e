/** A task id consists of its owner's prefix, a key and ".json". */
export const CONVO_SUMMARY_TASK_ID_PREFIX = 'ltm_convo_summary_';
export const CONVO_KG_TASK_ID_PREFIX = 'ltm_convo_kg_';
export const CHAR_IMPRESSION_TASK_ID_PREFIX = 'char_impression_task_';
/** Common part of the next two. */
export const DREAM_PROACTIVE_TASK_ID_PREFIX = 'dream_proactive_';
export const DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX = 'dream_proactive_rnd_topic_';
export const DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX = 'dream_proactive_continue_chat_';
export const REFERENCE_DOC_SUMMARY_TASK_PREFIX = 'reference_doc_summary_task_';
export const TASKER_INFER_TASK_ID_PREFIX = 'tasker_infer_task_';
