/** Key for data that all chats of a scene share: the prompt cache and the unsent text. */
export const sceneKey = (roleplayId: number): string => `roleplay_${roleplayId}`;
