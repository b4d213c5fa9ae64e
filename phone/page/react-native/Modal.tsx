import type { KeyboardEvent, MouseEvent, ReactNode } from 'react';
import type { ModalProps } from 'react-native';
import { Modal as Web } from 'react-native-web';
import { useJustOpened } from '../dialogs/useJustOpened.ts';

/** Ignores presses right after it has opened. */
export const Modal = ({ children, ...rest }: ModalProps) => (
  <Web {...rest}>
    <PressGuard>{children}</PressGuard>
  </Web>
);

function PressGuard({ children }: { children: ReactNode }) {
  const isJustOpened = useJustOpened();
  return (
    <div style={{ display: 'contents' }} onKeyDownCapture={isJustOpened ? ignorePress : undefined}>
      {children}
      {isJustOpened ? <div aria-hidden style={cover} onMouseDown={keepFocus} /> : null}
    </div>
  );
}

const cover = { position: 'absolute', inset: 0, zIndex: 1 } as const;

const keepFocus = (event: MouseEvent) => event.preventDefault();

function ignorePress(event: KeyboardEvent): void {
  if ((event.key !== 'Enter' && event.key !== ' ') || (event.target as Element).matches('input, textarea')) return;
  event.preventDefault();
  event.stopPropagation();
}
