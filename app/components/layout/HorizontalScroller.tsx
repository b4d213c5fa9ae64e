import { type RefObject, useEffect, useRef } from 'react';
import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';
import { dragWithMouse } from './mouseDrag.web.ts';

interface Props extends ScrollViewProps {
  ref?: RefObject<ScrollView | null>;
}

/** A horizontal list. It can be scrolled by touch, wheel and keyboard, or dragged with the mouse. */
export function HorizontalScroller({ ref, style, ...rest }: Props) {
  const own = useRef<ScrollView>(null);
  const list = ref ?? own;
  useEffect(() => dragWithMouse(list.current as unknown as HTMLElement), [list]);
  return (
    <ScrollView {...rest} ref={list} horizontal showsHorizontalScrollIndicator={false} style={[styles.strip, style]} />
  );
}

const styles = StyleSheet.create({ strip: { flexGrow: 0, flexShrink: 0, userSelect: 'none' } });
