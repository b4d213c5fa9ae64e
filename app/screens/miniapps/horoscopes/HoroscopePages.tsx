/*
 * Places the horoscopes side by side, each as wide as the window, and tells the shared horoscopes
 * object which one is in view. Scroll events are turned into a page index, and only a change of
 * page is passed on.
 */
import { useEffect, useRef } from 'react';
import { type NativeScrollEvent, type NativeSyntheticEvent, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { HorizontalScroller } from '../../../components/layout/HorizontalScroller.tsx';
import { type Horoscope, titleOf } from '../../../services/horoscopes/Horoscope.ts';
import type { Horoscopes } from '../../../services/horoscopes/Horoscopes.ts';
import { HoroscopePage } from './HoroscopePage.tsx';
import { moonrise } from './moonrise.ts';

const SCROLL_REPORT_MS = 50;

interface Props {
  horoscopes: Horoscopes;
  pages: Horoscope[];
  onChat: (page: Horoscope) => void;
}

/** A horizontal pager with one page for each sign. */
export function HoroscopePages({ horoscopes, pages, onChat }: Props) {
  const { width } = useWindowDimensions();
  const { notifies, date } = useStore(horoscopes.state);
  // A ref is enough, because nothing drawn depends on it. It starts with the first page, where the
  // scroller starts too.
  const seen = useRef(pages[0]);
  useEffect(() => {
    // No scroll event has come yet, so the first page is reported here. The cleanup reports that
    // no page is shown.
    horoscopes.onPageShown(seen.current);
    return () => horoscopes.onPageShown();
  }, [horoscopes]);

  const follow = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    // Rounding picks the nearest page: at width 400, offset 590 gives 1.475 and page 1, offset 610
    // gives 1.525 and page 2.
    const page = pages[Math.round(nativeEvent.contentOffset.x / width)];
    // An index outside the list gives undefined and is ignored.
    if (!page || page === seen.current) return;
    seen.current = page;
    horoscopes.onPageShown(page);
  };
  return (
    <HorizontalScroller
      role="list"
      scrollEventThrottle={SCROLL_REPORT_MS}
      onScroll={follow}
      style={[styles.pages, moonrise({ opacity: 0, transform: [{ translateY: 200 }] })]}
    >
      {pages.map((page) => (
        <View key={page.sign} role="listitem" aria-label={titleOf(page)} style={[styles.page, { width }]}>
          <HoroscopePage
            page={page}
            date={date}
            notifies={notifies}
            onNotify={(isOn) => void horoscopes.toggleHoroscopeNotifications(isOn)}
            onChat={() => onChat(page)}
          />
        </View>
      ))}
    </HorizontalScroller>
  );
}

const styles = StyleSheet.create({
  pages: { flexGrow: 1, flexShrink: 1, scrollSnapType: 'x mandatory' },
  page: { scrollSnapAlign: 'center', scrollSnapStop: 'always' },
});
