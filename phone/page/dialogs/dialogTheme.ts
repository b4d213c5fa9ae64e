import { PixelRatio, type TextStyle } from 'react-native';

/** The app's colours, as far as the phone's own dialogs need them. */
export const colour = {
  black: '#000000',
  primary: '#47A6FF',
  background: '#1c1c1c',
  danger: '#ff6347',
  text: '#ffffff',
  secondaryText: 'lightgrey',
  muted: '#a9b1bc',
  dialog: '#1a1a1a',
  field: '#2c2c2e',
  sheet: '#2e312f',
  glass: 'rgba(30, 32, 36, 0.74)',
  raised: 'rgba(255, 255, 255, 0.07)',
  hairline: 'rgba(255, 255, 255, 0.1)',
  tint: 'rgba(71, 166, 255, 0.16)',
  error: 'lightcoral',
  shutterEdge: 'rgba(255, 255, 255, 0.5)',
  // Over the app: behind a dialog, a sheet, and while the phone is busy.
  backdrop: 'rgba(0, 0, 0, 0.7)',
  sheetBackdrop: 'rgba(0, 0, 0, 0.6)',
  busyBackdrop: 'rgba(0, 0, 0, 0.5)',
  notice: 'rgba(30, 32, 36, 0.92)',
};

export const space = { xs: 4, s: 8, m: 12, l: 16, xl: 20 };
export const radius = { s: 8, m: 12, l: 20, sheet: 28, full: 999 };

const scale = PixelRatio.getFontScale();
const style = (size: number, line: number, weight: TextStyle['fontWeight'], rest: TextStyle = {}): TextStyle => ({
  fontFamily: "'Nunito Sans Variable', 'Open Sans', system-ui, sans-serif",
  fontSize: size * scale,
  lineHeight: line * scale,
  fontWeight: weight,
  color: colour.text,
  ...rest,
});

export const type = {
  dialog: style(20, 26, '600'),
  heading: style(18, 24, '600'),
  label: style(16, 22, '700'),
  body: style(16, 23, '400'),
  note: style(14, 20, '400', { color: colour.secondaryText }),
  strong: style(14, 20, '600'),
  small: style(12, 16, '600', { color: colour.muted }),
};

/** White text on blue or red stays readable through a dark halo. */
export const onFill: TextStyle = { textShadowColor: 'rgba(0, 16, 40, 0.65)', textShadowRadius: 3 };

export const float = { boxShadow: '0 1px 0 rgba(255,255,255,0.08) inset, 0 16px 40px rgba(0,0,0,0.5)' };
