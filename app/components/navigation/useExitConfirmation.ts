import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect } from 'react';
import type { RouteName, Routes } from './routes.ts';

interface Chat {
  /** Returns true if the screen must stay for now. Then the chat asks the user, and calls `leave` if they agree. */
  preventsLeaving(leave: () => void): boolean;
}

let asksBeforeLeaving = true;

/** Leaves a chat without a question, for example after a press on a notification. */
export function leaveWithoutConfirmation(leave: () => void): void {
  asksBeforeLeaving = false;
  try {
    leave();
  } finally {
    asksBeforeLeaving = true;
  }
}

/** Asks the user before a chat is closed. */
export function useExitConfirmation<Name extends RouteName>(
  navigation: StackNavigationProp<Routes, Name>,
  chat: Chat,
): void {
  useEffect(
    () =>
      navigation.addListener('beforeRemove', (event) => {
        if (asksBeforeLeaving && chat.preventsLeaving(() => navigation.dispatch(event.data.action)))
          event.preventDefault();
      }),
    [chat, navigation],
  );
}
