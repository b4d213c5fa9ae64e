/*
 * Works out the settings for a start from command line switches, environment variables and a JSON
 * file. The switches are parsed first, because they or the environment decide which data folder is
 * used, and the settings file is looked for in that folder. Each value is then taken from the
 * first source that gives it. Unknown switches, bad ports and unreadable settings throw an error
 * meant for the user.
 */
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

const DEFAULT_PORT = 4747;

/** Values that a settings file or the environment may give, named as the app's configuration names them. */
const SERVICES = [
  'VEYRA_API_URL',
  'VEYRA_IMAGES_URL',
  'BENCHMARK_RESULTS_URL',
  'DOWNLOAD_STORE',
  'APP_DATA_URL_BASE',
  'CHAR_EXT_URL_BASE',
  'ELEVEN_LABS_API_BASE_URL',
  'AUTH0_DOMAIN',
  'AUTH0_CLIENT_ID',
  'VEYRA_WEBSITE_URL',
  'PRIVACY_POLICY_URL',
  'SUPPORT_EMAIL',
  'COMMUNITY_URL',
  'LIVE2D_TUTORIAL_URL',
  'CHARACTER_CARDS_URL',
  'COHERE_API_URL',
  'SONG_LINK_BASE',
  'SEARCH_ENGINE_URL',
  'NEWS_SERVICE_URL',
  'ELEVEN_LABS_WEBSITE_URL',
  'ANDROID_AUDIO_CONVERTER_URL',
  'IOS_AUDIO_CONVERTER_URL',
  'NPU_CHIPS',
  'PYTHON_INDEX_URL',
];

export interface StartSettings {
  dataFolder: string;
  port: number;
  open: boolean;
  checks: boolean;
  newToken: boolean;
  removeLock: boolean;
  services: Record<string, string>;
}

/** Switches win over the environment, and that over `settings.json` in the data folder. */
export function readSettings(switches: string[], environment: NodeJS.ProcessEnv): StartSettings {
  const given = parseSwitches(switches);
  // The folder can't be set in the settings file, since the file is only found through it.
  const dataFolder = resolve(given.data || environment.VEYRA_DATA || join(homedir(), '.veyra'));
  const saved = readSaved(join(dataFolder, 'settings.json'));
  // An empty variable counts as not set. A port of 0 in the file is kept, because `??` replaces
  // only null and undefined.
  const port = Number(given.port || environment.VEYRA_PORT || (saved.port ?? DEFAULT_PORT));
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error('The port must be a number up to 65535');
  return {
    dataFolder,
    port,
    open: !given['no-open'] && !environment.VEYRA_NO_OPEN,
    checks: Boolean(given.checks ?? environment.VEYRA_CHECKS),
    newToken: Boolean(given['new-token']),
    removeLock: Boolean(given['remove-lock']),
    services: Object.fromEntries(
      SERVICES.flatMap((name) => {
        // A variable that is set but empty still hides the file's value, and the name is then left
        // out of the result.
        const value = environment[name] ?? saved[name];
        return value ? [[name, String(value)]] : [];
      }),
    ),
  };
}

function parseSwitches(switches: string[]): Record<string, string | undefined> {
  const given: Record<string, string | undefined> = {};
  for (let index = 0; index < switches.length; index++) {
    // The group in the pattern keeps everything after the first equals sign: `--data=/a=b` gives
    // "data" and "/a=b". Without an equals sign, the value is undefined.
    const [name = '', value] = (switches[index] ?? '').replace(/^--/, '').split(/=(.*)/s);
    if (name === 'data' || name === 'port') {
      // Taking the next argument as the value also moves the index on, so the loop doesn't read it
      // as a switch.
      given[name] = value ?? switches[++index];
      if (!given[name] || given[name].startsWith('--')) throw new Error(`--${name} needs a value`);
    } else if (['no-open', 'checks', 'new-token', 'remove-lock'].includes(name)) given[name] = 'yes';
    else
      throw new Error(
        `Unknown switch ${switches[index]}. There are --data DIR, --port N, --no-open, --checks, --new-token, --remove-lock`,
      );
  }
  return given;
}

function readSaved(file: string): Record<string, unknown> {
  if (!existsSync(file)) return {};
  let saved: unknown;
  try {
    const bytes = readFileSync(file);
    // Windows PowerShell writes UTF-16. The decoder leaves out the mark at the beginning.
    const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe;
    saved = JSON.parse(new TextDecoder(isUtf16 ? 'utf-16le' : 'utf-8').decode(bytes));
  } catch {
    throw new Error(`${file} is not valid JSON`);
  }
  // `typeof null` is "object", so null needs its own check.
  if (typeof saved !== 'object' || !saved) throw new Error(`${file} must hold a JSON object`);
  return saved as Record<string, unknown>;
}
