/**
 * Addresses of outside services. "" means that there is none: whatever needs it says so.
 * The device reads them from its settings and hands them to the page before the app loads.
 */
export interface ServiceAddresses {
  /** The vendor's cloud: scheme and host. */
  VEYRA_API_URL: string;
  /**
   * All chat models (below "models") and mini-app archives (below "app-data") in one place, instead of their public
   * sources. The settings may also name a folder, which the device then serves.
   */
  DOWNLOAD_STORE: string;
  /** The vendor's pictures; below "images/" those of the zodiac signs. Without it the app's own are shown. */
  VEYRA_IMAGES_URL: string;
  /** Where everybody sees the benchmark results that users have shared: a page. */
  BENCHMARK_RESULTS_URL: string;
  /** Archives of the mini-apps; ends with "/app-data". */
  APP_DATA_URL_BASE: string;
  /** Character extension files; ends with "/character_exts/". */
  CHAR_EXT_URL_BASE: string;
  ELEVEN_LABS_API_BASE_URL: string;
  /** Host name of the sign-in service, and this app's identifier there. */
  AUTH0_DOMAIN: string;
  AUTH0_CLIENT_ID: string;
  /** The vendor's web site, named to the cloud services that ask who sends a request. */
  VEYRA_WEBSITE_URL: string;
  /** What the vendor does with data that leaves the device. */
  PRIVACY_POLICY_URL: string;
  /** Who answers users. */
  SUPPORT_EMAIL: string;
  /** Where users meet: an invitation's address. */
  COMMUNITY_URL: string;
  /** How Live2D models are made and brought in: a page of the vendor's. */
  LIVE2D_TUTORIAL_URL: string;
  /** Where users find character cards of others: a site's search page. */
  CHARACTER_CARDS_URL: string;
  /** The Cohere API: scheme and host. */
  COHERE_API_URL: string;
  /** Where a song plays at once: links of the agents that begin like this open by themselves. */
  SONG_LINK_BASE: string;
  /** Where users get a key for ElevenLabs. */
  ELEVEN_LABS_WEBSITE_URL: string;
  /** Where users find a program that converts sound files: pages of the phones' stores. */
  ANDROID_AUDIO_CONVERTER_URL: string;
  IOS_AUDIO_CONVERTER_URL: string;
  /** Where agents search the web, and where they find the news: scheme and host. */
  SEARCH_ENGINE_URL: string;
  NEWS_SERVICE_URL: string;
}

declare global {
  var veyraConfig: Partial<ServiceAddresses> | undefined;
}

const given = globalThis.veyraConfig ?? {};

export const VEYRA_API_URL = given.VEYRA_API_URL ?? '';
export const VEYRA_IMAGES_URL = given.VEYRA_IMAGES_URL ?? '';
export const BENCHMARK_RESULTS_URL = given.BENCHMARK_RESULTS_URL ?? '';
export const DOWNLOAD_STORE = given.DOWNLOAD_STORE ?? '';
export const APP_DATA_URL_BASE = given.APP_DATA_URL_BASE ?? (DOWNLOAD_STORE && `${DOWNLOAD_STORE}/app-data`);
export const CHAR_EXT_URL_BASE = given.CHAR_EXT_URL_BASE ?? '';
export const ELEVEN_LABS_API_BASE_URL = given.ELEVEN_LABS_API_BASE_URL ?? 'https://api.elevenlabs.io';
export const AUTH0_DOMAIN = given.AUTH0_DOMAIN ?? '';
export const AUTH0_CLIENT_ID = given.AUTH0_CLIENT_ID ?? '';
export const VEYRA_WEBSITE_URL = given.VEYRA_WEBSITE_URL ?? '';
export const PRIVACY_POLICY_URL = given.PRIVACY_POLICY_URL ?? '';
export const SUPPORT_EMAIL = given.SUPPORT_EMAIL ?? '';
export const COMMUNITY_URL = given.COMMUNITY_URL ?? '';
export const LIVE2D_TUTORIAL_URL = given.LIVE2D_TUTORIAL_URL ?? '';
export const CHARACTER_CARDS_URL = given.CHARACTER_CARDS_URL ?? '';
export const COHERE_API_URL = given.COHERE_API_URL ?? 'https://api.cohere.com';
export const SONG_LINK_BASE = given.SONG_LINK_BASE ?? 'https://open.spotify.com/';
export const ELEVEN_LABS_WEBSITE_URL = given.ELEVEN_LABS_WEBSITE_URL ?? 'https://elevenlabs.io';
export const ANDROID_AUDIO_CONVERTER_URL =
  given.ANDROID_AUDIO_CONVERTER_URL ?? 'https://play.google.com/store/search?c=apps&q=audio+converter';
export const IOS_AUDIO_CONVERTER_URL =
  given.IOS_AUDIO_CONVERTER_URL ?? 'https://apps.apple.com/us/iphone/search?term=audio+converter';
export const SEARCH_ENGINE_URL = given.SEARCH_ENGINE_URL ?? 'https://duckduckgo.com';
export const NEWS_SERVICE_URL = given.NEWS_SERVICE_URL ?? 'https://news.google.com';
