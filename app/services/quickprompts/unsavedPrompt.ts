import type { QuickAction } from '../database/QuickActionTable.ts';

export const NEW_ACTION: QuickAction = { id: 0, title: '', prompt: '', instructions: null, characterId: null };

/** Key of the unsaved changes. Templates have no id. */
export const unsavedPromptKey = ({ id, title }: QuickAction): string => `unsaved_quick_prompt_${id || title}`;
