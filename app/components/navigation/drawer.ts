interface DrawerScreen {
  isFocused(): boolean;
}

/** Screens that keep swipes for themselves. */
const keepers = new Set<DrawerScreen>();

/** While this screen is on show the drawer can't be swiped open, until the returned function is called. */
export function disableDrawerOnEntry(navigation: DrawerScreen): () => void {
  const keeper = { isFocused: () => navigation.isFocused() };
  keepers.add(keeper);
  return () => void keepers.delete(keeper);
}

export const isDrawerFree = (): boolean => ![...keepers].some((screen) => screen.isFocused());
