import type { Files } from '../ports/files.ts';
import type { Player, Sound } from '../ports/player.ts';

const DUCKED_VOLUME = 0.2;

const playing = new Set<HTMLAudioElement>();
let volume = 1;

/** Lowers the app's sounds while the phone speaks. */
export function duckSounds(on: boolean): void {
  volume = on ? DUCKED_VOLUME : 1;
  for (const audio of playing) audio.volume = volume;
}

export function createPlayer(files: Files): Player {
  return {
    async load(pathOrAsset) {
      const isPath = /^(\/|file:|content:)/.test(pathOrAsset);
      const audio = new Audio(isPath ? await files.url(pathOrAsset) : `/assets/${pathOrAsset}`);
      await new Promise<void>((resolve, reject) => {
        audio.addEventListener('canplay', () => resolve(), { once: true });
        audio.addEventListener('error', () => reject(new Error(`${pathOrAsset} can't be played.`)), { once: true });
        audio.load();
      });
      return soundOf(audio);
    },
  };
}

function soundOf(audio: HTMLAudioElement): Sound {
  let finish = (_how: 'ended' | 'stopped') => {};
  audio.addEventListener('ended', () => finish('ended'));
  audio.addEventListener('error', () => finish('stopped'));
  const halt = () => {
    audio.pause();
    finish('stopped');
  };
  return {
    async play() {
      halt();
      audio.currentTime = 0;
      audio.volume = volume;
      const end = new Promise<'ended' | 'stopped'>((resolve) => {
        finish = (how) => {
          playing.delete(audio);
          resolve(how);
        };
      });
      playing.add(audio);
      await audio.play().catch((error: DOMException) => {
        // `stop` came before the sound had begun.
        if (error.name === 'AbortError') return;
        playing.delete(audio);
        throw new Error('The browser plays sounds only after a touch.');
      });
      return end;
    },
    async stop() {
      halt();
    },
    async release() {
      halt();
      audio.removeAttribute('src');
      audio.load();
    },
  };
}
