import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { CharacterEditor } from '../../../services/characters/editor/CharacterEditor.ts';
import type { CharacterEditorState } from '../../../services/characters/editor/CharacterEditorState.ts';

const Context = createContext<CharacterEditor | null>(null);

export const EditorProvider = Context.Provider;

/** The editor of the open screen. */
export function useEditor(): CharacterEditor {
  const editor = useContext(Context);
  if (!editor) throw new Error('There is no character editor around this.');
  return editor;
}

/** Selects a value of the state. A component is rendered again only if its value has changed. */
export const useEditorState = <Value>(choose: (state: CharacterEditorState) => Value): Value =>
  useStore(useEditor().state, choose);
