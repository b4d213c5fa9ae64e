import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect } from 'react';
import type { RouteName, Routes } from './routes.ts';

interface Chat {
  /** True: the screen stays for now. `leave` carries the removal out when the user agrees. */
  holdsLeaving(leave: () => void): boolean;
}

/** The user is asked before a chat goes. */
export function useExitQuestion<Name extends RouteName>(
  navigation: StackNavigationProp<Routes, Name>,
  chat: Chat,
): void {
  useEffect(
    () =>
      navigation.addListener('beforeRemove', (event) => {
        if (chat.holdsLeaving(() => navigation.dispatch(event.data.action))) event.preventDefault();
      }),
    [chat, navigation],
  );
}
