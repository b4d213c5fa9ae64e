/** Names what all chats of a scene share: what the engine has read of it, and what is typed and not sent yet. */
export const sceneKey = (roleplayId: number): string => `roleplay_${roleplayId}`;
