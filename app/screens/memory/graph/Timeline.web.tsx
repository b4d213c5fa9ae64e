/*
 * Shows a slider over the time clusters from 0 to `last`, with the newest on the right. The parent
 * holds the selected cluster, and the only state here is whether to show the focus ring. Input
 * goes to a transparent range input, whose change handler calls the parent. The new value comes
 * back as a prop and moves the drawn fill and thumb.
 */
import { type CSSProperties, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '../../../../design/Text.tsx';
import { colour, radius, shade, space } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';

interface Props {
  /** The newest time cluster. */
  last: number;
  /** Undefined until the slider is moved. */
  cluster: number | undefined;
  /**
   * The parent has to pass the new value back as `cluster`, or the slider stays where it was.
   */
  onChange: (cluster: number) => void;
}

/**
 * Diameter of the drawn thumb. The paddings of the track and the ticks are derived from it, so
 * that they stay aligned.
 */
const THUMB = 24;
/** More marks would overlap. */
const MAXIMUM_TICKS = 60;

/** The browser's slider is transparent and handles all input. The visible one is drawn below it. */
const slider: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  margin: 0,
  opacity: 0,
  cursor: 'pointer',
  touchAction: 'none',
};

/** Selects a time cluster. */
export function Timeline({ last, cluster, onChange }: Props) {
  const name = (shown: number) => `${t('Cluster #')}${shown}`;
  // Set only if the browser would show a focus ring, as it does for keyboard use.
  const [isFocused, setFocused] = useState(false);
  const title = t('Timeline Navigation');
  // Position of the thumb and length of the fill. Cluster 6 of 8 gives 75%. If `last` is 0,
  // dividing would give NaN, so the thumb stands at the right end.
  const share = `${last ? ((cluster ?? last) / last) * 100 : 100}%` as const;
  // Until a cluster is chosen, the heading shows the title, while the input already stands at the
  // newest cluster and reads out its name. There is one tick per cluster, so `last` 8 gives 9
  // ticks. With a single cluster the input is disabled, and its one tick moves to the right, below
  // the thumb.
  return (
    <View style={styles.panel}>
      <View style={styles.line}>
        <Text as="small" boxed style={styles.side}>
          {t('Older')}
        </Text>
        <Text as="strong" boxed style={styles.title}>
          {cluster === undefined ? title : name(cluster)}
        </Text>
        <Text as="small" boxed style={[styles.side, styles.right]}>
          {t('Recent')}
        </Text>
      </View>
      <View style={styles.touch}>
        <View style={styles.track}>
          <View style={[styles.fill, { width: share }]} />
          <View style={[styles.thumb, { left: share }, isFocused && styles.focused]} />
        </View>
        <input
          type="range"
          aria-label={title}
          aria-valuetext={name(cluster ?? last)}
          min={0}
          max={last}
          step={1}
          value={cluster ?? last}
          disabled={!last}
          onFocus={(event) => setFocused(event.currentTarget.matches(':focus-visible'))}
          onBlur={() => setFocused(false)}
          onChange={(event) => onChange(event.currentTarget.valueAsNumber)}
          style={slider}
        />
      </View>
      {last < MAXIMUM_TICKS ? (
        <View style={[styles.ticks, !last && styles.right]}>
          {Array.from({ length: last + 1 }, (_, i) => (
            <View key={i} style={styles.tick} />
          ))}
        </View>
      ) : null}
    </View>
  );
}

/**
 * The padding of half a thumb keeps the thumb inside the panel at 0% and 100%. Its negative margin
 * puts its centre on the position, and its top of 2 - 12 = -10 centres it on the track of height
 * 4. Ticks are 2 wide, so their padding is 1 less, which puts the centres of the outer ones at the
 * ends of the track.
 */
const styles = StyleSheet.create({
  panel: {
    position: 'absolute',
    bottom: space.l,
    left: space.xl,
    right: space.xl,
    paddingHorizontal: space.l,
    paddingTop: 10,
    paddingBottom: space.m,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  line: { flexDirection: 'row', alignItems: 'baseline' },
  side: { flex: 1 },
  right: { textAlign: 'right', justifyContent: 'flex-end' },
  title: { flexShrink: 1, textAlign: 'center' },
  touch: { height: 36, justifyContent: 'center', paddingHorizontal: THUMB / 2 },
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
  focused: { boxShadow: `0 0 0 2px ${colour.glass}, 0 0 0 4px ${colour.link}` },
  ticks: { flexDirection: 'row', justifyContent: 'space-between', paddingHorizontal: THUMB / 2 - 1 },
  tick: { width: 2, height: 6, borderRadius: 1, backgroundColor: colour.muted },
});
