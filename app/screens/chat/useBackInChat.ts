import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { BackHandler } from 'react-native';
import type { ChatView } from './ChatView.ts';

/** The back button closes what is open in the chat before it leaves. */
export function useBackInChat(view: ChatView): void {
  useFocusEffect(
    useCallback(() => {
      const listener = BackHandler.addEventListener('hardwareBackPress', () => view.closeTopmost());
      return () => listener.remove();
    }, [view]),
  );
}
