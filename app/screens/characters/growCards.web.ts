/** Heights of five neighbouring cards. The third one is in the middle. */
const HEIGHTS = [70, 160, 250, 160, 70];

/** Sets the height of each card, depending on the scroll position, and shows the name of the middle one. */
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

/** Interpolates between the heights. */
function heightAt(away: number): number {
  const nearer = Math.floor(away);
  const [from = 0, to = from] = HEIGHTS.slice(2 + nearer);
  return from + (to - from) * (away - nearer);
}
