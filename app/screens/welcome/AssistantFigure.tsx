/*
 * Shows an orb and, while the screen has the focus, sends a ring of sparks outwards at random
 * intervals. A counter drives this: each timeout raises it, which mounts fresh sparks and makes
 * the effect schedule the next timeout. The flights are random but worked out once, when the
 * module loads, so each burst repeats the same ones.
 */
import { useIsFocused } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colour, radius } from '../../../design/theme.ts';
import { Orb } from '../../components/pictures/Orb.tsx';

const MIN_WAIT_MS = 2000;
const MAX_WAIT_MS = 10_000;
/**
 * Whole milliseconds from 2000 to 10000, both included: Math.random() stays below 1, so without
 * the + 1 the upper end would not be reached.
 */
const randomWait = () => MIN_WAIT_MS + Math.floor(Math.random() * (MAX_WAIT_MS - MIN_WAIT_MS + 1));

export const SIZE = 200;

/** The assistant's picture, with sparks from time to time while the home screen is in view. */
export function AssistantFigure() {
  const isInView = useIsFocused();
  // Zero until the first burst, so no sparks are mounted at first. Later it is the key of Sparks:
  // a new key mounts them anew, which starts their animations again.
  const [bursts, setBursts] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each burst schedules the next one.
  useEffect(() => {
    if (!isInView) return;
    const timer = setTimeout(() => setBursts((count) => count + 1), randomWait());
    // Also runs when the focus is lost and before the next schedule, so one timer at most is
    // pending.
    return () => clearTimeout(timer);
  }, [bursts, isInView]);
  return (
    <View pointerEvents="none">
      <Orb size={SIZE} />
      {bursts ? <Sparks key={bursts} /> : null}
    </View>
  );
}

const Sparks = () => (
  <View style={[StyleSheet.absoluteFill, styles.middle]}>
    {FLIGHTS.map((flight, index) => (
      <View key={index} style={[styles.spark, flight]} />
    ))}
  </View>
);

const COUNT = 14;
/** Start positions and directions, from the centre outwards. */
const FLIGHTS = Array.from({ length: COUNT }, (_, index) => {
  // Spark 7 of 14 gets half a turn and flies to the left: at(50) is then x = -50 and y = -32,
  // because SIZE * 0.16 lifts each flight by 32 px.
  const angle = (index / COUNT) * 2 * Math.PI;
  const at = (distance: number) =>
    `translate(${Math.cos(angle) * distance}px, ${Math.sin(angle) * distance - SIZE * 0.16}px)`;
  // Key frames need a registered style.
  return StyleSheet.create({
    flight: {
      width: 3 + 4 * Math.random(),
      aspectRatio: 1,
      animationDuration: `${900 + 700 * Math.random()}ms`,
      animationKeyframes: {
        '0%': { transform: at(SIZE * 0.25), opacity: 0 },
        '20%': { opacity: 1 },
        '100%': { transform: at(SIZE * (0.5 + 0.25 * Math.random())), opacity: 0 },
      },
    },
  }).flight;
});

const styles = StyleSheet.create({
  middle: { alignItems: 'center', justifyContent: 'center' },
  spark: {
    position: 'absolute',
    borderRadius: radius.full,
    backgroundColor: colour.spark,
    boxShadow: `0 0 8px 1px ${colour.primary}`,
    opacity: 0,
    animationTimingFunction: 'ease-out',
  },
});
