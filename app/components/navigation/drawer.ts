interface DrawerScreen {
  getParent(): { setOptions(options: { swipeEnabled: boolean }): void } | undefined;
}

/** Keeps the drawer from being swiped open until the returned function is called: the effect of a shown screen. */
export function disableDrawerOnEntry(navigation: DrawerScreen): () => void {
  navigation.getParent()?.setOptions({ swipeEnabled: false });
  return () => navigation.getParent()?.setOptions({ swipeEnabled: true });
}
