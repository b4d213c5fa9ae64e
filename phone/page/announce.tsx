import { overlay } from './dialogs/overlay.tsx';

const STAYS_MS = 1000;

const unseen = { position: 'fixed', width: 1, height: 1, overflow: 'hidden', clipPath: 'inset(50%)' } as const;

/** Has a screen reader say something that isn't where its user is. */
export function announce(text: string): void {
  const said = overlay(<div style={unseen}>{text}</div>);
  setTimeout(said.close, STAYS_MS);
}
