import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { colour, motion } from '../theme/theme.ts';
import { type Aim, aimOf, movedTo, placeOf } from './dragAim.ts';
import { listenToDrags } from './dragGestures.web.ts';

interface Props<T> {
  items: readonly T[];
  columns: number;
  rowHeight: number;
  keyOf: (item: T) => string;
  /** `target`: the dragged item would land on this one. */
  render: (item: T, target: boolean) => ReactNode;
  /** As on a phone's home screen: the others move aside at once, and nothing lands on them. */
  makesRoom?: boolean;
  onDragStart?: (item: T) => void;
  /** The items in their new order; or, with `onto`, the old order and the item that the dragged one was dropped onto. */
  onRelease: (items: T[], dragged: T, onto?: T) => void;
}

/** A grid whose items are dragged after a moment's hold, into a gap or onto one another. Alt and an arrow key move them too. */
export function DragGrid<T>(props: Props<T>) {
  const { items, columns, rowHeight, keyOf, render } = props;
  const grid = useRef<View>(null);
  const latest = useRef(props);
  const [drag, setDrag] = useState<{ index: number; aim?: Aim }>();
  const [offset] = useState(() => new Animated.ValueXY());
  useLayoutEffect(() => {
    latest.current = props;
  });

  useEffect(() => {
    const element = grid.current as unknown as HTMLElement;
    let index = 0;
    let aim: Aim | undefined;
    return listenToDrags(element, {
      onStart: (at) => {
        index = at;
        aim = undefined;
        offset.setValue({ x: 0, y: 0 });
        setDrag({ index });
        latest.current.onDragStart?.(latest.current.items[index] as T);
      },
      onMove: (dx, dy) => {
        const { columns, rowHeight, items } = latest.current;
        offset.setValue({ x: dx, y: dy });
        const now = (latest.current.makesRoom ? placeOf : aimOf)(index, dx, dy, {
          columns,
          rowHeight,
          cellWidth: element.clientWidth / columns,
          count: items.length,
        });
        if (JSON.stringify(now) === JSON.stringify(aim)) return;
        aim = now;
        setDrag({ index, aim });
      },
      onEnd: (cancelled) => {
        const { columns, rowHeight, makesRoom } = latest.current;
        const end = () => {
          setDrag(undefined);
          if (!cancelled && aim) release(latest.current, index, aim);
        };
        if (cancelled || !makesRoom || !aim || !('gap' in aim)) return end();
        const toValue = {
          x: (aim.column - (index % columns)) * (element.clientWidth / columns),
          y: (aim.row - Math.floor(index / columns)) * rowHeight,
        };
        Animated.timing(offset, { toValue, duration: motion.touch, useNativeDriver: false }).start(end);
      },
    });
  }, [offset]);

  const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns };
  const keys = (index: number) =>
    ({
      dataSet: { drag: index },
      onKeyDown: (event: { key: string; altKey: boolean; preventDefault(): void }) => {
        const to = index + (steps[event.key] ?? 0);
        if (!event.altKey || to === index || to < 0 || to >= items.length) return;
        event.preventDefault();
        release(props, index, { gap: to > index ? to + 1 : to, column: 0, row: 0 });
      },
    }) as object;

  const aim = drag?.aim;
  const places = items.map((_, index) => index);
  const shown = props.makesRoom && drag && aim && 'gap' in aim ? movedTo(places, drag.index, aim.gap) : places;
  const width = `${100 / columns}%` as const;
  return (
    <View ref={grid} style={[styles.grid, { height: Math.ceil(items.length / columns) * rowHeight }]}>
      {items.map((item, index) => {
        const isHeld = drag?.index === index;
        const at = isHeld ? index : shown.indexOf(index);
        const place = {
          left: `${((at % columns) * 100) / columns}%` as const,
          top: Math.floor(at / columns) * rowHeight,
          width,
          height: rowHeight,
        };
        const held = isHeld && [styles.held, { transform: offset.getTranslateTransform() }];
        return (
          <Animated.View
            key={keyOf(item)}
            {...keys(index)}
            style={[styles.cell, place, drag && !isHeld && styles.aside, held]}
          >
            {render(item, aim !== undefined && 'onto' in aim && aim.onto === index)}
          </Animated.View>
        );
      })}
      {aim && 'gap' in aim && !props.makesRoom ? (
        <View
          style={[
            styles.gap,
            { left: `${(aim.column * 100) / columns}%`, top: aim.row * rowHeight + 10, height: rowHeight - 20 },
          ]}
        />
      ) : null}
    </View>
  );
}

function release<T>({ items, onRelease }: Props<T>, index: number, aim: Aim): void {
  const dragged = items[index] as T;
  if ('onto' in aim) onRelease([...items], dragged, items[aim.onto]);
  else if (aim.gap !== index && aim.gap !== index + 1) onRelease(movedTo(items, index, aim.gap), dragged);
}

const styles = StyleSheet.create({
  grid: { width: '100%' },
  cell: { position: 'absolute', userSelect: 'none', WebkitTouchCallout: 'none' } as object,
  held: { zIndex: 2, opacity: 0.85, cursor: 'grabbing' } as object,
  aside: {
    transitionProperty: 'left, top',
    transitionDuration: `${motion.fade}ms`,
    transitionTimingFunction: motion.curve,
  } as object,
  gap: { position: 'absolute', width: 4, marginLeft: -2, borderRadius: 2, backgroundColor: colour.primary },
});
