import { comparePolarity } from './comparePolarity.ts';

addEventListener('message', ({ data }: MessageEvent<string>) => postMessage(comparePolarity(data)));
