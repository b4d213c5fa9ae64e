import { createStore } from 'zustand/vanilla';

/** Number of pictures that are being generated, in the whole app. */
export const paintings = createStore(() => 0);
