export const APP_VERSION = '6.7.1-direct';

/** This build is not distributed in an app store. */
export const DIRECT_APK = true;

/** A build that has only Veyra Cloud as its engine. */
export const CLOUD_ONLY = false;

/** Logs texts without a translation in the current language. */
export const TRANSLATION_DEBUG_MODE = false;
