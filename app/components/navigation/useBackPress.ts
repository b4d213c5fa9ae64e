import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { BackHandler } from 'react-native';

/** Lets the back button close menus and dialogs first. `close` returns whether something was open. */
export function useBackPress(close: () => boolean): void {
  useFocusEffect(
    useCallback(() => {
      const listener = BackHandler.addEventListener('hardwareBackPress', close);
      return () => listener.remove();
    }, [close]),
  );
}
