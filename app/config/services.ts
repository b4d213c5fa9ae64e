/**
 * Addresses of outside services. If one is "", the features that need it show a message.
 * The device reads them from its settings, and passes them to the page before the app loads.
 */
export interface ServiceAddresses {
  /** Veyra Cloud: scheme and host. */
  VEYRA_API_URL: string;
  /**
   * A server with all chat models (in "models") and mini-app archives (in "app-data"). It replaces the public sources.
   * The settings can also contain a folder, which the device then serves.
   */
  DOWNLOAD_STORE: string;
  /**
   * A server with pictures, such as those of the zodiac signs in "images/". Without it, built-in pictures are shown.
   */
  VEYRA_IMAGES_URL: string;
  /** A page with the shared benchmark results. */
  BENCHMARK_RESULTS_URL: string;
  /** Archives of the mini-apps; ends with "/app-data". */
  APP_DATA_URL_BASE: string;
  /** Character extension files; ends with "/character_exts/". */
  CHAR_EXT_URL_BASE: string;
  ELEVEN_LABS_API_BASE_URL: string;
  /** Host name of the sign-in service, and the client id of this app. */
  AUTH0_DOMAIN: string;
  AUTH0_CLIENT_ID: string;
  /** The web site of Veyra. Some cloud services require it in requests. */
  VEYRA_WEBSITE_URL: string;
  /** The privacy policy. */
  PRIVACY_POLICY_URL: string;
  /** The support address. */
  SUPPORT_EMAIL: string;
  /** Invitation link to the user community. */
  COMMUNITY_URL: string;
  /** A page that explains how to create and import Live2D models. */
  LIVE2D_TUTORIAL_URL: string;
  /** The search page of a site with character cards. */
  CHARACTER_CARDS_URL: string;
  /** The Cohere API: scheme and host. */
  COHERE_API_URL: string;
  /** Start of links that play a song. Links from agents that start with it are opened automatically. */
  SONG_LINK_BASE: string;
  /** The page where users get an API key for ElevenLabs. */
  ELEVEN_LABS_WEBSITE_URL: string;
  /** Pages of apps that convert sound files, in the app stores. */
  ANDROID_AUDIO_CONVERTER_URL: string;
  IOS_AUDIO_CONVERTER_URL: string;
  /** The servers for web search and news search of agents: scheme and host. */
  SEARCH_ENGINE_URL: string;
  NEWS_SERVICE_URL: string;
}

declare global {
  var veyraConfig: Partial<ServiceAddresses> | undefined;
}

const given = globalThis.veyraConfig ?? {};

/** For addresses that a path is added to. */
const base = (address = '') => address.replace(/\/+$/, '');

export const VEYRA_API_URL = base(given.VEYRA_API_URL);
export const VEYRA_IMAGES_URL = base(given.VEYRA_IMAGES_URL);
export const BENCHMARK_RESULTS_URL = given.BENCHMARK_RESULTS_URL ?? '';
export const DOWNLOAD_STORE = given.DOWNLOAD_STORE ?? '';
export const APP_DATA_URL_BASE = base(given.APP_DATA_URL_BASE ?? (DOWNLOAD_STORE && `${DOWNLOAD_STORE}/app-data`));
export const CHAR_EXT_URL_BASE = given.CHAR_EXT_URL_BASE ?? '';
export const ELEVEN_LABS_API_BASE_URL = base(given.ELEVEN_LABS_API_BASE_URL ?? 'https://api.elevenlabs.io');
export const AUTH0_DOMAIN = given.AUTH0_DOMAIN ?? '';
export const AUTH0_CLIENT_ID = given.AUTH0_CLIENT_ID ?? '';
export const VEYRA_WEBSITE_URL = given.VEYRA_WEBSITE_URL ?? '';
export const PRIVACY_POLICY_URL = given.PRIVACY_POLICY_URL ?? '';
export const SUPPORT_EMAIL = given.SUPPORT_EMAIL ?? '';
export const COMMUNITY_URL = given.COMMUNITY_URL ?? '';
export const LIVE2D_TUTORIAL_URL = given.LIVE2D_TUTORIAL_URL ?? '';
export const CHARACTER_CARDS_URL = given.CHARACTER_CARDS_URL ?? '';
export const COHERE_API_URL = base(given.COHERE_API_URL ?? 'https://api.cohere.com');
export const SONG_LINK_BASE = given.SONG_LINK_BASE ?? 'https://open.spotify.com/';
export const ELEVEN_LABS_WEBSITE_URL = given.ELEVEN_LABS_WEBSITE_URL ?? 'https://elevenlabs.io';
export const ANDROID_AUDIO_CONVERTER_URL =
  given.ANDROID_AUDIO_CONVERTER_URL ?? 'https://play.google.com/store/search?c=apps&q=audio+converter';
export const IOS_AUDIO_CONVERTER_URL =
  given.IOS_AUDIO_CONVERTER_URL ?? 'https://apps.apple.com/us/iphone/search?term=audio+converter';
export const SEARCH_ENGINE_URL = base(given.SEARCH_ENGINE_URL ?? 'https://duckduckgo.com');
export const NEWS_SERVICE_URL = base(given.NEWS_SERVICE_URL ?? 'https://news.google.com');
