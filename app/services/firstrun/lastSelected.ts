/** Under this key the carousel remembers where it stood. */
export const LAST_SELECTED = 'last-selected-usecase-id';
