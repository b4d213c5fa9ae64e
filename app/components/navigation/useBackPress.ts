import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { BackHandler } from 'react-native';

/** The back button closes what is open on the screen before it leaves it. `close` tells whether there was something. */
export function useBackPress(close: () => boolean): void {
  useFocusEffect(
    useCallback(() => {
      const listener = BackHandler.addEventListener('hardwareBackPress', close);
      return () => listener.remove();
    }, [close]),
  );
}
