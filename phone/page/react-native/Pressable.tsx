import type { Ref } from 'react';
import type { PressableProps, PressableStateCallbackType, View } from 'react-native';
import { Pressable as Web } from 'react-native-web';

/** Browsers remove the focus from disabled buttons. This button keeps it, and can still be reached while it is busy. */
export function Pressable({ disabled, ...rest }: PressableProps & { ref?: Ref<View> }) {
  return <Web {...rest} {...(disabled && withoutPress(rest))} />;
}

function withoutPress({ style, 'aria-busy': isBusy }: PressableProps): PressableProps {
  const idle = (state: PressableStateCallbackType) =>
    typeof style === 'function' ? style({ ...state, pressed: false }) : style;
  return {
    onPress: undefined,
    onLongPress: undefined,
    onPressIn: undefined,
    onPressOut: undefined,
    'aria-disabled': true,
    tabIndex: isBusy ? 0 : -1,
    style: (state) => [{ cursor: 'auto' }, idle(state)],
  };
}
