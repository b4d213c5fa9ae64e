import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect } from 'react';
import type { RouteName, Routes } from './routes.ts';

interface Chat {
  /** Returns true if the screen must stay for now. Then the user is asked, and `leave` removes it if they agree. */
  preventsLeaving(leave: () => void): boolean;
}

let asksBeforeLeaving = true;

/** Leaves a stored chat without a question: the user has chosen something else, and can come back. */
export function leaveWithoutConfirmation(leave: () => void): void {
  asksBeforeLeaving = false;
  try {
    leave();
  } finally {
    asksBeforeLeaving = true;
  }
}

/** Asks the user before a chat is closed. A game always asks, because it ends then. */
export function useExitConfirmation<Name extends RouteName>(
  navigation: StackNavigationProp<Routes, Name>,
  chat: Chat,
  staysStored = true,
): void {
  useEffect(
    () =>
      navigation.addListener('beforeRemove', (event) => {
        if (staysStored && !asksBeforeLeaving) return;
        if (chat.preventsLeaving(() => navigation.dispatch(event.data.action))) event.preventDefault();
      }),
    [chat, staysStored, navigation],
  );
}
