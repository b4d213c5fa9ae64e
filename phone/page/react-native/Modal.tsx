/*
 * Puts a PressGuard around the content of react-native-web's Modal; the other props pass through
 * unchanged.
 */
import type { ModalProps } from 'react-native';
import { Modal as Web } from 'react-native-web';
import { PressGuard } from '../dialogs/PressGuard.tsx';

export const Modal = ({ children, ...rest }: ModalProps) => (
  <Web {...rest}>
    <PressGuard>{children}</PressGuard>
  </Web>
);
