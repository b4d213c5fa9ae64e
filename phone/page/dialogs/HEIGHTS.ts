/** The `zIndex` of what may lie over the app's own dialogs. */
export const HEIGHTS = {
  lock: 10_000,
  /** In a locked app they hide their texts, and an alarm can be stopped. */
  notices: 11_000,
  /** Over open screens, whose notices still show their texts. */
  lockCheck: 15_000,
  connection: 20_000,
};
