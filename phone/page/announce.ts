const REMOVED_AFTER_MS = 1000;

const unseen = { position: 'fixed', width: '1px', height: '1px', overflow: 'hidden', clipPath: 'inset(50%)' };

/** Not among the overlays, which are still read out while the app is locked. */
const region = document.body.appendChild(document.createElement('div'));
// Screen readers only announce changes in live regions that already exist.
region.ariaLive = 'polite';
Object.assign(region.style, unseen);

/** Lets a screen reader read out a text that isn't focused. */
export function announce(text: string): void {
  const said = region.appendChild(document.createElement('div'));
  said.textContent = text;
  setTimeout(() => said.remove(), REMOVED_AFTER_MS);
}
