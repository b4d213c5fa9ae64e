import { Emitter } from '../../ports/events.ts';
import type { Phone } from '../../ports/phone.ts';

/** Replaces the page's ports when there is no page: they show nothing and return default answers. */
export function withoutPage(): Partial<Phone> {
  const done = async () => {};
  return {
    alerts: {
      async show(title, message = '') {
        console.warn(`${title}: ${message}`);
        return -1;
      },
      prompt: async () => ({ button: -1, text: '' }),
      toast: done,
    },
    appState: Object.assign(new Emitter<{ change: 'active' | 'background' }>(), {
      current: async () => 'background' as const,
    }),
    awake: { hold: done, release: done },
    haptics: { impact: done, notice: done, selection: done },
  };
}
