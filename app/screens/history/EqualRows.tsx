import { type ReactElement, type ReactNode, type Ref, useEffect, useState } from 'react';
import { Dimensions, type NativeScrollEvent, ScrollView, StyleSheet, View } from 'react-native';
import { fadeEdges, space } from '../../../design/theme.ts';

interface Props<Item> {
  items: Item[];
  /** The height of every row. */
  rowHeight: number;
  /** Must return an element with a key. Memoise it, because it is called often. */
  renderRow: (item: Item) => ReactElement;
  /** Called again until there are more items. */
  onEndNear: () => void;
  /** Below the rows, or in the middle without rows. */
  foot: ReactNode;
  scroller: Ref<ScrollView>;
}

/** The range of rendered rows moves in steps of so many rows. */
const STEP = 4;

/** A long list that renders only the rows on the screen and near it. All rows have the same height. */
export function EqualRows<Item>({ items, rowHeight, renderRow, onEndNear, foot, scroller }: Props<Item>) {
  const [top, setTop] = useState(0);
  const onScreen = Math.ceil(Dimensions.get('window').height / rowHeight);
  const first = Math.max(0, Math.min(top, items.length) - onScreen);
  const last = top + 2 * onScreen + STEP;
  const isEndNear = last + onScreen > items.length;

  // biome-ignore lint/correctness/useExhaustiveDependencies: also when the new items weren't enough.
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
