/*
 * Shows a modal sheet that rises from the bottom of the window and rests at one of several
 * heights. One `SheetMotion` per mounted component holds the position and the gestures: it is told
 * the stops in pixels and where to go, and reports the stop at which it has settled. Arriving at
 * stop 0 removes the modal, so the sheet stays rendered while it slides out.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Animated, Modal, Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, edge, elevation, fadeEdges, radius, shade, shine, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { SheetMotion } from './sheetMotion.ts';

interface Props {
  title: string;
  visible: boolean;
  /** Heights as fractions of the window's height, in ascending order. It opens at the first one. */
  snapPoints?: readonly [number, ...number[]];
  /** Called when the sheet has closed, for any reason. */
  onClose: () => void;
  /** The content is scrollable. Use `scrolls={false}` for a list that scrolls itself. */
  children: ReactNode;
  /**
   * With false, the content gets neither the ScrollView nor the gesture handlers of the body, so
   * the sheet is dragged by its head only.
   */
  scrolls?: boolean;
  /** Buttons below the content, each with `share`. `close` closes the sheet. */
  actions?: (close: () => void) => ReactNode;
}

const DEFAULT_STOPS = [0.5, 0.9] as const;

export function BottomSheet(props: Props) {
  const { title, visible, snapPoints = DEFAULT_STOPS, onClose, children, scrolls = true, actions } = props;
  const { height } = useWindowDimensions();
  // The callback below is created once and would otherwise see the props of the first render for
  // good.
  const latest = useRef({ onClose, visible });
  const [stop, setStop] = useState(0);
  const [atFirstLine, setAtFirstLine] = useState(true);
  // Separate from `visible`, which may turn false while the sheet still has to move down.
  const [present, setPresent] = useState(visible);
  const [sheet] = useState(
    () =>
      new SheetMotion((at) => {
        setStop(at);
        if (at > 0) return;
        setPresent(false);
        // If `visible` is still true, the parent hasn't asked for this closing and must be told.
        // If the parent has set it to false, there is no call.
        if (latest.current.visible) latest.current.onClose();
      }),
  );
  // Stop 0 is the closed sheet, so the first snap point has index 1. A window of 800 with the
  // default stops gives 0, 400 and 720.
  const stops = [0, ...snapPoints.map((share) => Math.round(share * height))];
  // The array is new in each rendering, but the string is equal as long as the heights are, so the
  // effect below measures only after a real change.
  const measured = stops.join();

  useLayoutEffect(() => {
    // Runs after every rendering, so it has no dependencies.
    latest.current = { onClose, visible };
  });
  // A layout effect runs before the plain effect below, so the stops are known when the sheet is
  // first told to move.
  useLayoutEffect(() => sheet.measure(measured.split(',').map(Number)), [sheet, measured]);
  useEffect(() => {
    // The last closing removed the modal, so it has to be rendered again for the sheet to be seen
    // rising.
    if (visible) setPresent(true);
    sheet.settle(visible ? 1 : 0);
  }, [visible, sheet]);

  const highest = stop === stops.length - 1;
  // The sheet has this height at every stop and is only shifted down. The backdrop fades over the
  // same distance.
  const full = stops.at(-1) ?? 0;
  // The part outside the window: with stops 0, 400 and 720, a sheet at stop 1 has 320 pixels below
  // the edge. The paddings and the margin of the actions make up for it.
  const below = full - (stops[stop] ?? 0);
  const scrolled = (first: boolean) => {
    // The gestures read this field directly, while the state is set only when the value flips, so
    // scrolling doesn't render the sheet each time.
    sheet.atFirstLine = first;
    if (first !== atFirstLine) setAtFirstLine(first);
  };
  // Touches that don't scroll the content move the sheet. Below the highest stop these are all touches; at the highest
  // stop, pulling down from the top of the content.
  const touchAction = !highest ? 'none' : atFirstLine ? 'pan-down' : 'pan-y';

  return (
    <Modal transparent visible={present} onRequestClose={sheet.close} aria-label={title}>
      <Animated.View
        style={[
          styles.backdrop,
          { opacity: sheet.hidden.interpolate({ inputRange: [0, Math.max(full, 1)], outputRange: [1, 0] }) },
        ]}
      >
        <Pressable style={styles.backdropPress} onPress={sheet.close} tabIndex={-1} aria-hidden />
      </Animated.View>
      <Animated.View testID="sheet" style={[styles.sheet, { height: full, transform: [{ translateY: sheet.hidden }] }]}>
        <View {...sheet.head.panHandlers} style={styles.head}>
          <Pressable
            role="button"
            aria-label={t(highest ? 'Smaller' : 'Larger')}
            disabled={stops.length < 3}
            onPress={sheet.next}
            style={styles.handle}
          >
            <View style={styles.bar} />
          </Pressable>
          <Text as="heading" role="heading" numberOfLines={2} style={styles.title}>
            {title}
          </Text>
          <IconButton icon="ph:x" label="Close" size={14} touchMargin={9} onPress={sheet.close} style={styles.close} />
        </View>
        {scrolls ? (
          <ScrollView
            {...sheet.body.panHandlers}
            style={[styles.scroller, { touchAction }]}
            // Space for the part of the sheet below the window, so that everything can be scrolled into view.
            contentContainerStyle={[styles.body, { paddingBottom: actions ? space.xxl : 50 + below }]}
            scrollEventThrottle={50}
            onScroll={(event) => scrolled(event.nativeEvent.contentOffset.y <= 0)}
          >
            {children}
          </ScrollView>
        ) : (
          <View style={[styles.list, { paddingBottom: below }]}>{children}</View>
        )}
        {actions ? <View style={[styles.actions, { marginBottom: below }]}>{actions(sheet.close)}</View> : null}
      </Animated.View>
    </Modal>
  );
}

/**
 * The sheet is fixed to the lower edge of the window, which `translateY` pushes it past. Its
 * `overflow` cuts the content off at the rounded corners.
 */
const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: shade(0.5) },
  backdropPress: { flex: 1, cursor: 'auto' },
  sheet: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    borderTopLeftRadius: radius.xl,
    borderTopRightRadius: radius.xl,
    backgroundColor: colour.sheet,
    overflow: 'hidden',
    ...elevation.float,
  },
  // Otherwise the browser would scroll instead of dragging the sheet.
  head: { alignItems: 'center', touchAction: 'none', userSelect: 'none' },
  handle: { alignItems: 'center', width: 80, marginTop: 4, paddingTop: 6, paddingBottom: 12, borderRadius: radius.s },
  bar: { width: 36, height: 4, borderRadius: 2, backgroundColor: shine(0.3) },
  title: { fontWeight: '600', textAlign: 'center', maxWidth: '75%' },
  close: { position: 'absolute', right: space.xl, top: 25, width: 26, height: 26, backgroundColor: colour.raised },
  scroller: { flex: 1, overscrollBehavior: 'contain', ...fadeEdges(10) },
  list: { flex: 1, paddingTop: 10 },
  body: { paddingTop: 10, paddingHorizontal: edge.screen },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.m,
    paddingTop: space.m,
    paddingBottom: space.xl,
    paddingHorizontal: edge.screen,
    borderTopWidth: 1,
    borderTopColor: colour.hairline,
  },
});
