import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect } from 'react';
import type { RouteName, Routes } from './routes.ts';

interface Chat {
  /** True: the screen stays for now. `leave` carries the removal out when the user agrees. */
  holdsLeaving(leave: () => void): boolean;
}

let isAsked = true;

/** For what the user has pressed outside the chat: it is stored, and nothing is asked. */
export function withoutExitQuestion(leave: () => void): void {
  isAsked = false;
  try {
    leave();
  } finally {
    isAsked = true;
  }
}

/** The user is asked before a chat goes. */
export function useExitQuestion<Name extends RouteName>(
  navigation: StackNavigationProp<Routes, Name>,
  chat: Chat,
): void {
  useEffect(
    () =>
      navigation.addListener('beforeRemove', (event) => {
        if (isAsked && chat.holdsLeaving(() => navigation.dispatch(event.data.action))) event.preventDefault();
      }),
    [chat, navigation],
  );
}
