import { type ReactElement, type ReactNode, type Ref, useEffect, useState } from 'react';
import { Dimensions, type NativeScrollEvent, ScrollView, StyleSheet, View } from 'react-native';
import { fadeEdges, space } from '../../components/theme/theme.ts';

interface Props<Item> {
  items: Item[];
  /** Every row is exactly that high. */
  rowHeight: number;
  /** With a key of its own; memoised, as it is asked for often. */
  renderRow: (item: Item) => ReactElement;
  /** Called until more items have come. */
  onEndNear: () => void;
  /** Below the rows, or in the free space. */
  foot: ReactNode;
  scroller: Ref<ScrollView>;
}

/** The window moves on by so many rows at once. */
const STEP = 4;

/**
 * A long list that draws only what is on the screen and a screen around it. As all rows are equally high, a finger
 * that moves on costs nothing but the few rows that come into reach.
 */
export function EqualRows<Item>({ items, rowHeight, renderRow, onEndNear, foot, scroller }: Props<Item>) {
  const [top, setTop] = useState(0);
  const onScreen = Math.ceil(Dimensions.get('window').height / rowHeight);
  const first = Math.max(0, Math.min(top, items.length) - onScreen);
  const last = top + 2 * onScreen + STEP;
  const isEndNear = last + onScreen > items.length;

  // biome-ignore lint/correctness/useExhaustiveDependencies: also when what came wasn't enough.
  useEffect(() => {
    if (isEndNear) onEndNear();
  }, [isEndNear, items.length, onEndNear]);

  const follow = ({ nativeEvent }: { nativeEvent: NativeScrollEvent }) => {
    const row = Math.max(0, Math.floor(nativeEvent.contentOffset.y / rowHeight));
    setTop(row - (row % STEP));
  };
  return (
    <ScrollView
      ref={scroller}
      onScroll={follow}
      scrollEventThrottle={16}
      style={styles.list}
      contentContainerStyle={styles.content}
    >
      <View style={{ minHeight: items.length * rowHeight }}>
        <View style={{ height: first * rowHeight }} />
        {items.slice(first, last).map(renderRow)}
      </View>
      {foot}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  list: fadeEdges(),
  content: { flexGrow: 1, paddingTop: space.m, paddingBottom: space.l },
});
