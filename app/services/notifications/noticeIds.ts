/** Followed by the row id of the unread message. */
export const PROACTIVE_MESSAGE_NOTIF_ID_PREFIX = 'proactive-message-';
export const PERSONALITY_HUB_NEW_CONTENT_NOTIF_ID = 'personality-hub-new-content';
export const VEYRA_HOROSCOPE_NOTIF_ID = 'veyra-horoscope-notif-id';
