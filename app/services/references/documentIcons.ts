const ICONS: Record<string, string> = { pdf: 'pdf', epub: 'epub', json: 'stlorebook', html: 'html' };

/** Asset name of the picture for a reference document. */
export function getDocIcon(fileName: string): string {
  const name = fileName.toLowerCase();
  const ending = Object.keys(ICONS).find((known) => name.endsWith(known));
  return `apps/references/${(ending && ICONS[ending]) ?? 'icon'}.webp`;
}
