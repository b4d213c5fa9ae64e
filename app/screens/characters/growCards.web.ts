/** Two cards before the middle, one before it, in it, and so on. */
const HEIGHTS = [70, 160, 250, 160, 70];

/** Gives each card of a strip its height for where the strip is scrolled to, and lets the middle one say its name. */
export function growCards(strip: HTMLElement, step: number, scale: number): void {
  const middle = strip.scrollLeft / step;
  for (const [index, card] of strip.querySelectorAll<HTMLElement>('[data-card]').entries()) {
    const away = Math.min(Math.abs(index - middle), 2);
    const height = `${Math.round(heightAt(away) * scale)}px`;
    if (card.style.height === height) continue;
    card.style.height = height;
    card.style.setProperty('--name', String(Math.max(1 - away, 0)));
  }
}

/** In a line from one card to the next. */
function heightAt(away: number): number {
  const nearer = Math.floor(away);
  const [from = 0, to = from] = HEIGHTS.slice(2 + nearer);
  return from + (to - from) * (away - nearer);
}
