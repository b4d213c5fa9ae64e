import type { TextInputProps } from 'react-native';

export const LOCAL_KEY = 'If you are using a local API, you can leave this blank';
export const DEFAULT_MODEL = 'Leave blank to use default model';

/** Of every field for an address, a key or a name that a server knows. */
export const PLAIN: TextInputProps = { autoCapitalize: 'none', autoCorrect: false, spellCheck: false };

/** What sets a field apart from an ordinary one. */
export const INPUTS: Record<string, TextInputProps> = {
  // Long addresses, and the example of one, wrap.
  apiEndpoint: { multiline: true, blurOnSubmit: true, style: { minHeight: 48 } },
  apiKey: { secureTextEntry: true, autoComplete: 'off', style: { textOverflow: 'ellipsis' } },
  extraJson: { multiline: true },
};
