export const DOCUMENTS = '/documents';
export const CACHES = '/caches';
export const TEMPORARY = '/temporary';

export const MODEL_LOCAL_FILE_PATH_BASE = `${DOCUMENTS}/models/`;
export const MODEL_VISION_LOCAL_FILE_PATH_BASE = `${DOCUMENTS}/models/vision`;
export const CHAR_EXT_LOCAL_FILE_PATH_BASE = `${DOCUMENTS}/character_exts/`;
export const VECTRA_PATH = `${DOCUMENTS}/vectra/`;

/** Contains a folder for each installed mini-app. */
export const APP_DATA_PATH = `${DOCUMENTS}/app-data`;
export const LTM_PATH = `${APP_DATA_PATH}/long-term-memory`;
export const LTM_SUMMARISER_PATH = `${LTM_PATH}/bart-large-cnn`;
export const REFERENCES_APP_PATH = `${APP_DATA_PATH}/references`;
/** The user's agents, and the model that recognises the intent of a message. */
export const AGENTS_PATH = `${APP_DATA_PATH}/agents`;
export const INTENT_MODEL_FILE = `${AGENTS_PATH}/model_quantized.onnx`;
export const DREAM_APP_PATH = `${APP_DATA_PATH}/dream`;
/** The speech recognition models of the voice chat. */
export const VOICE_CHAT_APP_DIR = `${APP_DATA_PATH}/voice-chat`;
export const LIVE2D_APP_DATA_PATH = `${APP_DATA_PATH}/live2d`;

export const TASK_MGR_PATH = `${DOCUMENTS}/task-manager`;
export const TASK_MGR_PENDING_PATH = `${TASK_MGR_PATH}/pending`;
export const TASK_MGR_COMPLETED_PATH = `${TASK_MGR_PATH}/completed`;
export const TASK_MGR_ERROR_PATH = `${TASK_MGR_PATH}/error`;

/** Names of folders in the documents folder. Stored paths of pictures start with them. */
export const USER_LOCAL_FILE_FOLDER = 'users';
export const USER_CHARACTER_LOCAL_FILE_FOLDER = 'user-characters';
export const USER_CHAT_IMAGE_LOCAL_FILE_FOLDER = 'user-chat-images';

export const USER_ROLEPLAY_SCENE_LOCAL_FILE_PATH_BASE = `${DOCUMENTS}/user-roleplay-scenes/`;

export const SESSIONS_LOCAL_FILE_PATH_BASE = `${CACHES}/sessions`;
export const PROMPT_CACHE_LOCAL_FILE_PATH_BASE = `${CACHES}/prompts`;
/** Copies of picked files, and generated pictures of characters that aren't saved yet. Each has a folder of its own. */
export const PICKED_FILES = `${CACHES}/picked`;
/** Earlier versions kept the generated pictures here. */
export const FORMER_CREATOR_PICTURES = `${CACHES}/creator`;
/** Scaled-down pictures for models. */
export const RESIZED_PICTURES = `${CACHES}/resized`;
export const LOGS_PATH = `${CACHES}/logs`;
export const LLAMACPP_LOG_PATH = `${LOGS_PATH}/llamacpp/`;
export const IMAGE_GEN_CACHE_PATH = `${CACHES}/gen`;
