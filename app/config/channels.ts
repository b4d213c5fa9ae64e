/** Hub news, horoscopes and alarms. */
export const VEYRA_EVENTS_NOTIF_CHANNEL = 'veyra-events';

/** Finished replies and images, messages that characters send by themselves. */
export const VEYRA_EVENTS_CHAT_CHANNEL = 'veyra-chats';

export const VEYRA_NOTIF_TASKMGR_CHANNEL = 'veyra-taskmgr';

export const EVENT_REFRESH_CHARACTERS = 'refresh-characters';
export const EVENT_REFRESH_CHAT_HISTORY = 'refresh-chat-history';
export const EVENT_HISTORY_CLEARED = 'history-cleared';
export const EVENT_MESSAGE_STORED = 'message-stored';
export const EVENT_DEVICE_BACK = 'device-back';
export const EVENT_SETTING_CHANGED = 'setting-changed';
export const EVENT_TEXTS_DELETED = 'texts-deleted';
