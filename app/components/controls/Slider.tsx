import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { PanResponder, StyleSheet, View } from 'react-native';
import { Text } from '../text/Text.tsx';
import { colour, shade } from '../theme/theme.ts';

interface Props {
  /** Stands above the track, with the value at its right. */
  label: string;
  value: number;
  min?: number;
  max?: number;
  step?: number;
  /** How the value reads: "60 %". */
  format?: (value: number) => string;
  disabled?: boolean;
  onChange: (value: number) => void;
  /** Once the finger is gone: the moment to save. */
  onDone?: (value: number) => void;
}

const THUMB = 24;
const STEPS: Record<string, number> = {
  ArrowRight: 1,
  ArrowUp: 1,
  ArrowLeft: -1,
  ArrowDown: -1,
  PageUp: 10,
  PageDown: -10,
};

/** The value under a finger, on a step and within its limits. */
export function valueAt(share: number, { min, max, step }: { min: number; max: number; step: number }): number {
  const raw = min + Math.min(Math.max(share, 0), 1) * (max - min);
  const stepped = min + Math.round((raw - min) / step) * step;
  return Number(Math.min(Math.max(stepped, min), max).toFixed(6));
}

export function Slider(props: Props) {
  const { label, value, min = 0, max = 1, step = 0.01, format = String, disabled } = props;
  const latest = useRef({ ...props, min, max, step, width: 1 });
  useLayoutEffect(() => {
    latest.current = { ...latest.current, ...props, min, max, step };
  });

  const [{ panHandlers }] = useState(() => {
    let grabbedAt = 0;
    const pick = (x: number) => {
      const now = latest.current;
      const picked = valueAt((x - THUMB / 2) / (now.width - THUMB), now);
      if (picked !== now.value) now.onChange(picked);
      return picked;
    };
    return PanResponder.create({
      onStartShouldSetPanResponder: () => !latest.current.disabled,
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant: (event) => {
        grabbedAt = event.nativeEvent.locationX;
        pick(grabbedAt);
      },
      onPanResponderMove: (_, { dx }) => pick(grabbedAt + dx),
      onPanResponderRelease: (_, { dx }) => latest.current.onDone?.(pick(grabbedAt + dx)),
    });
  });

  const press = (event: KeyboardEvent) => {
    const steps = STEPS[event.key];
    if (!steps || disabled) return;
    event.preventDefault();
    const picked = valueAt((value + steps * step - min) / (max - min), { min, max, step });
    props.onChange(picked);
    props.onDone?.(picked);
  };
  const share = `${((value - min) / (max - min)) * 100}%` as const;

  return (
    <View style={disabled && styles.disabled}>
      <View style={styles.line}>
        <Text as="strong" style={styles.label}>
          {label}
        </Text>
        <Text as="note">{format(value)}</Text>
      </View>
      <View
        {...panHandlers}
        tabIndex={disabled ? -1 : 0}
        onKeyDown={press}
        role="slider"
        aria-label={label}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={value}
        aria-valuetext={format(value)}
        onLayout={(event) => {
          latest.current.width = event.nativeEvent.layout.width;
        }}
        style={styles.touch}
      >
        <View style={styles.track} pointerEvents="none">
          <View style={[styles.fill, { width: share }]} />
          <View style={[styles.thumb, { left: share }]} />
        </View>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  disabled: { opacity: 0.3 },
  line: { flexDirection: 'row', alignItems: 'baseline' },
  label: { flex: 1 },
  // The track ends half a thumb before the touch area does, so the thumb never leaves it.
  touch: { minHeight: 40, justifyContent: 'center', paddingHorizontal: THUMB / 2, touchAction: 'none' },
  track: { height: 4, borderRadius: 2, backgroundColor: colour.border },
  fill: { height: 4, borderRadius: 2, backgroundColor: colour.primary },
  thumb: {
    position: 'absolute',
    top: 2 - THUMB / 2,
    width: THUMB,
    height: THUMB,
    marginLeft: -THUMB / 2,
    borderRadius: THUMB / 2,
    backgroundColor: colour.text,
    boxShadow: `0 2px 6px ${shade(0.4)}`,
  },
});
