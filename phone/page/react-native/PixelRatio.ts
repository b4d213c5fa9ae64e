import { PixelRatio as Web } from 'react-native-web';

/** The text size that the user chose in the browser; 1 is the usual one. */
const fontScale = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1;

export const PixelRatio = Object.assign(Web, { getFontScale: () => fontScale });
