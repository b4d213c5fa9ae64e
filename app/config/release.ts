export const APP_VERSION = '6.7.1-direct';

/** This build comes from outside the app stores. */
export const DIRECT_APK = true;

/** Variant of a build that has only the vendor's cloud engine. */
export const CLOUD_ONLY = false;

/** Logs the texts that the current language's table lacks. */
export const TRANSLATION_DEBUG_MODE = false;
