import type { TextInputProps } from 'react-native';
import { TextInput as Web } from 'react-native-web';

/** Turns off the browser's own storage of typed text. The app saves texts itself. */
export const TextInput = (props: TextInputProps) => <Web autoComplete="off" {...props} />;
