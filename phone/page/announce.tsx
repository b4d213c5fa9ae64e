import { overlay } from './dialogs/overlay.tsx';

const REMOVED_AFTER_MS = 1000;

const unseen = { position: 'fixed', width: 1, height: 1, overflow: 'hidden', clipPath: 'inset(50%)' } as const;

/** Lets a screen reader read out a text that isn't focused. */
export function announce(text: string): void {
  const said = overlay(<div style={unseen}>{text}</div>);
  setTimeout(said.close, REMOVED_AFTER_MS);
}
