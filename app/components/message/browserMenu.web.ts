/** The browser's own menu does more for a link, a picture or selected words. */
export const hasBrowserMenu = (target: unknown): boolean =>
  (target as Element).closest('a, img, [role="img"]') !== null || getSelection()?.isCollapsed === false;
