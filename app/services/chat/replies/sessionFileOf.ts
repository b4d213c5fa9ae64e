import { SESSIONS_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';

/** Here a model on this device keeps what it has read of a chat. */
export const sessionFileOf = (sessionId: string): string => `${SESSIONS_LOCAL_FILE_PATH_BASE}/${sessionId}`;
