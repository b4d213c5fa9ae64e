/** For links, pictures and selected text the browser's own menu is more useful. */
export const hasBrowserMenu = (target: unknown): boolean =>
  (target as Element).closest('a, img, [role="img"]') !== null || getSelection()?.isCollapsed === false;
