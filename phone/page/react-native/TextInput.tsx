import type { TextInputProps } from 'react-native';
import { TextInput as Web } from 'react-native-web';

/** Browsers would keep what is typed, to offer it again and to bring it back after a crash. The app does so itself. */
export const TextInput = (props: TextInputProps) => <Web autoComplete="off" {...props} />;
