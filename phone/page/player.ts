import { Emitter } from '../ports/events.ts';
import type { Files } from '../ports/files.ts';
import { type Player, type PlayerEvents, REFUSED, type Sound } from '../ports/player.ts';
import { connection } from './connection.ts';
import { watchOutput } from './sound/watchOutput.ts';

const DUCKED_VOLUME = 0.2;

type End = Awaited<ReturnType<Sound['play']>>;

/** Sounds that are playing, with the function to call when they end. */
const playing = new Map<HTMLAudioElement, (how: End) => void>();
const events = new Emitter<PlayerEvents>();
let volume = 1;

/** Lowers the app's sounds while the phone speaks. */
export function duckSounds(on: boolean): void {
  volume = on ? DUCKED_VOLUME : 1;
  for (const audio of playing.keys()) audio.volume = volume;
}

export function stopSounds(): void {
  for (const audio of [...playing.keys()]) halt(audio);
}

export function createPlayer(files: Files): Player {
  watchOutput(silenced).catch(console.warn);
  return {
    on: (event, listener) => events.on(event, listener),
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
  audio.addEventListener('ended', () => finish(audio, 'ended'));
  audio.addEventListener('error', () => finish(audio, 'stopped'));
  audio.addEventListener('pause', () => {
    // Ignores pauses because the sound has ended, was stopped here, or was started again.
    if (!audio.paused || audio.ended || !playing.has(audio)) return;
    finish(audio, 'stopped');
    silenced();
  });
  return {
    duration: audio.duration,
    async play() {
      connection.requireActive();
      halt(audio);
      audio.currentTime = 0;
      audio.volume = volume;
      const end = new Promise<End>((resolve) => playing.set(audio, resolve));
      await audio.play().catch((error: DOMException) => {
        // `stop` was called before the sound started.
        if (error.name === 'AbortError') return;
        playing.delete(audio);
        throw new Error(REFUSED);
      });
      return end;
    },
    async stop() {
      halt(audio);
    },
    async release() {
      halt(audio);
      audio.removeAttribute('src');
      audio.load();
    },
  };
}

const silenced = () => events.emit('silenced', undefined);

function halt(audio: HTMLAudioElement): void {
  audio.pause();
  finish(audio, 'stopped');
}

function finish(audio: HTMLAudioElement, how: End): void {
  const tell = playing.get(audio);
  playing.delete(audio);
  tell?.(how);
}
