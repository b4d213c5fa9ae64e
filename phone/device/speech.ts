import { execFile, spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import type { PcmSound } from '../ports/Sherpa.ts';
import type { SpeechPageSide } from '../ports/speech.ts';

const PROGRAM = 'espeak-ng';
/** The id of the Chinese voice. For "zh", the program would choose a voice that reads Chinese as English. */
const CHINESE = 'cmn-latn-pinyin';
const RATE = 22050;
/** Length of the WAV header in bytes. */
const WAV_HEAD = 44;
/** For example " 5  en-gb   --/M   English_(Great_Britain)   gmw/en   (en 2)". */
const VOICE_LINE = /^\s*\d+\s+(\S+)\s+\S+\s+(\S+)\s+(\S+)/;

/** System voices for browsers without their own. Uses the program espeak-ng if it is installed. */
export function createSpeech(): SpeechPageSide {
  const listVoices = async () => {
    const { stdout } = await promisify(execFile)(PROGRAM, ['--voices']);
    return stdout.split('\n').flatMap((line) => {
      const [, language, name, id] = VOICE_LINE.exec(line) ?? [];
      return language && name && id ? [{ id, name: name.replaceAll('_', ' '), language }] : [];
    });
  };
  return {
    status: () =>
      listVoices().then(
        () => 'success',
        () => 'This browser has no voices, and espeak-ng is not installed.',
      ),
    voices: () => listVoices().catch(() => []),
    say: async (text, voice, signal): Promise<PcmSound> => ({
      rate: RATE,
      pieces: speak(text, voice === 'zh' ? CHINESE : voice, signal),
    }),
  };
}

async function* speak(text: string, voice: string, signal: AbortSignal): AsyncGenerator<Int16Array> {
  const child = spawn(PROGRAM, ['-v', voice, '--stdin', '--stdout'], { stdio: ['pipe', 'pipe', 'ignore'], signal });
  // An abort causes both errors.
  child.on('error', () => {});
  child.stdin.on('error', () => {});
  child.stdin.end(text);
  const wav = await buffer(child.stdout);
  if (wav.length > WAV_HEAD) yield new Int16Array(new Uint8Array(wav).buffer, WAV_HEAD, (wav.length - WAV_HEAD) >> 1);
}
