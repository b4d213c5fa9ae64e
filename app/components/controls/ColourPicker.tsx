import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { PanResponder, StyleSheet, View } from 'react-native';
import { colour, radius, shade, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { Gradient } from '../pictures/Gradient.tsx';
import { fromHex, type Hsv, toHex } from './hsv.ts';

interface Props {
  label: string;
  /** "#" and six hexadecimal digits. */
  value: string;
  /** Called when the user has finished selecting. */
  onChange: (value: string) => void;
}

const HUES = [0, 60, 120, 180, 240, 300, 360].map((h) => toHex({ h, s: 1, v: 1 }));

/** Has a preview, an area for saturation and brightness, and a bar for the hue. */
export function ColourPicker({ label, value, onChange }: Props) {
  const [given, setGiven] = useState(value);
  const [picked, setPicked] = useState(() => fromHex(value));
  if (given !== value) {
    setGiven(value);
    // If `value` is the selected colour itself, the hue is kept. Grey has no hue, so it would be lost.
    if (value.toLowerCase() !== toHex(picked)) setPicked(fromHex(value));
  }
  const done = (now: Hsv) => {
    setPicked(now);
    onChange(toHex(now));
  };
  const pure = toHex({ h: picked.h, s: 1, v: 1 });
  return (
    <View style={styles.picker}>
      <View style={[styles.preview, { backgroundColor: toHex(picked) }]} role="img" aria-label={toHex(picked)} />
      <Area
        label={t('{{title}}: saturation and brightness', { title: label })}
        x={picked.s}
        y={1 - picked.v}
        onMove={(s, y) => setPicked({ ...picked, s, v: 1 - y })}
        onDone={(s, y) => done({ ...picked, s, v: 1 - y })}
      >
        <Gradient colors={[colour.text, pure]} angle={90} style={StyleSheet.absoluteFill} />
        <Gradient colors={['transparent', colour.black]} style={StyleSheet.absoluteFill} />
      </Area>
      <Area
        label={t('{{title}}: hue', { title: label })}
        flat
        x={picked.h / 360}
        y={0.5}
        onMove={(x) => setPicked({ ...picked, h: x * 359.9 })}
        onDone={(x) => done({ ...picked, h: x * 359.9 })}
      >
        <Gradient colors={HUES} angle={90} style={StyleSheet.absoluteFill} />
      </Area>
    </View>
  );
}

interface AreaProps {
  label: string;
  /** A bar, where only `x` can change. */
  flat?: boolean;
  x: number;
  y: number;
  onMove: (x: number, y: number) => void;
  onDone: (x: number, y: number) => void;
  children: React.ReactNode;
}

const within = (share: number) => Math.min(Math.max(share, 0), 1);

function Area(props: AreaProps) {
  const { label, flat, x, y, children } = props;
  const latest = useRef({ ...props, width: 1, height: 1 });
  useLayoutEffect(() => {
    latest.current = { ...latest.current, ...props };
  });
  const [{ panHandlers }] = useState(() => {
    let start = { x: 0, y: 0 };
    const at = (dx: number, dy: number) =>
      [within((start.x + dx) / latest.current.width), within((start.y + dy) / latest.current.height)] as const;
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant: ({ nativeEvent }) => {
        start = { x: nativeEvent.locationX, y: nativeEvent.locationY };
        latest.current.onMove(...at(0, 0));
      },
      onPanResponderMove: (_, { dx, dy }) => latest.current.onMove(...at(dx, dy)),
      onPanResponderRelease: (_, { dx, dy }) => latest.current.onDone(...at(dx, dy)),
    });
  });
  const steps: Record<string, [number, number]> = {
    ArrowLeft: [-0.02, 0],
    ArrowRight: [0.02, 0],
    ArrowUp: [0, -0.02],
    ArrowDown: [0, 0.02],
  };
  const press = (event: KeyboardEvent) => {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    props.onDone(within(x + step[0]), within(y + step[1]));
  };
  return (
    <View
      {...panHandlers}
      tabIndex={0}
      onKeyDown={press}
      role="slider"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(x * 100)}
      onLayout={({ nativeEvent }) => {
        Object.assign(latest.current, { width: nativeEvent.layout.width, height: nativeEvent.layout.height });
      }}
      style={[styles.area, { height: flat ? 28 : 160 }]}
    >
      <View style={[StyleSheet.absoluteFill, styles.fill]} pointerEvents="none">
        {children}
      </View>
      <View pointerEvents="none" style={[styles.thumb, { left: `${x * 100}%`, top: `${y * 100}%` }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  picker: { gap: space.m },
  preview: { height: 40, borderRadius: radius.m, borderWidth: 1, borderColor: colour.hairline },
  area: { touchAction: 'none' },
  fill: { borderRadius: radius.m, overflow: 'hidden' },
  thumb: {
    position: 'absolute',
    width: 24,
    height: 24,
    marginLeft: -12,
    marginTop: -12,
    borderRadius: 12,
    borderWidth: 3,
    borderColor: colour.text,
    boxShadow: `0 1px 4px ${shade(0.6)}`,
  },
});
