import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { AccessibilityInfo, Animated, StyleSheet, View } from 'react-native';
import { colour, motion } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { isMotionReduced } from '../theme/reducedMotion.ts';
import { type Aim, aimOf, movedTo, placeOf } from './dragAim.ts';
import { listenToDrags } from './dragGestures.web.ts';
import { useRemovalPause } from './useRemovalPause.ts';

/**
 * State of an item during a drag. The dragged item is "held", "between" two others or "landing" on one, the "target".
 */
export type DragPart = 'held' | 'between' | 'landing' | 'target';

interface Props<T> {
  items: readonly T[];
  columns: number;
  rowHeight: number;
  keyOf: (item: T) => string;
  /** Name for screen readers. */
  nameOf: (item: T) => string;
  render: (item: T, part: DragPart | undefined) => ReactNode;
  /** Element after the last item, which can't be moved. */
  last?: ReactNode;
  /** Shown at the original position of the dragged item. */
  emptyPlace?: ReactNode;
  /** The other items make room during the drag, and items can't be dropped onto each other. */
  makesRoom?: boolean;
  /** Called with the items in their new order. If the item was dropped `onto` another one, the order is unchanged. */
  onRelease: (items: T[], dragged: T, onto?: T) => void;
}

/** A grid whose items can be moved by a long press and dragging, or with Alt and the arrow keys. */
export function DragGrid<T>(props: Props<T>) {
  const { items, columns, rowHeight, keyOf, render, last, emptyPlace } = props;
  const grid = useRef<View>(null);
  const latest = useRef(props);
  const [drag, setDrag] = useState<Drag>();
  const say = useMoveAnnouncement(props);
  const [offset] = useState(() => new Animated.ValueXY());
  const [size] = useState(() => new Animated.Value(1));
  const isPaused = useRemovalPause(items.length);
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
        size.setValue(1);
        timing(size, DRAG_SCALE).start();
        setDrag({ index });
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
        timing(size, 1).start();
        timing(offset, toValue).start(end);
      },
    });
  }, [offset, size]);

  const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns };
  const pressKey = (event: KeyboardEvent, index: number) => {
    const to = index + (steps[event.key] ?? 0);
    if (!event.altKey || to === index || to < 0 || to >= items.length) return;
    event.preventDefault();
    say(index);
    release(props, index, { gap: to > index ? to + 1 : to, column: 0, row: 0 });
  };

  const aim = drag?.aim;
  const places = items.map((_, index) => index);
  const shown = props.makesRoom && drag && aim && 'gap' in aim ? movedTo(places, drag.index, aim.gap) : places;
  const width = `${100 / columns}%` as const;
  const placeAt = (at: number) => ({
    left: `${((at % columns) * 100) / columns}%` as const,
    top: Math.floor(at / columns) * rowHeight,
    width,
    height: rowHeight,
  });
  return (
    <View
      ref={grid}
      style={[
        styles.grid,
        { height: Math.ceil((items.length + (last ? 1 : 0)) / columns) * rowHeight },
        isPaused && styles.resting,
      ]}
    >
      {drag && emptyPlace ? <View style={[styles.cell, placeAt(drag.index)]}>{emptyPlace}</View> : null}
      {items.map((item, index) => {
        const isHeld = drag?.index === index;
        const place = placeAt(isHeld ? index : shown.indexOf(index));
        const held = isHeld && [styles.held, { transform: [...offset.getTranslateTransform(), { scale: size }] }];
        return (
          <Animated.View
            key={keyOf(item)}
            dataSet={{ drag: index }}
            onKeyDown={(event: KeyboardEvent) => pressKey(event, index)}
            style={[styles.cell, place, (isPaused || (drag && !isHeld)) && styles.aside, held]}
          >
            {render(item, partOf(index, drag))}
          </Animated.View>
        );
      })}
      {last ? <View style={[styles.cell, placeAt(items.length)]}>{last}</View> : null}
      {drag && aim && 'gap' in aim && !props.makesRoom && isMove(drag.index, aim.gap) ? (
        <View
          style={[
            styles.gap,
            { left: `${(aim.column * 100) / columns}%`, top: aim.row * rowHeight, height: rowHeight },
          ]}
        />
      ) : null}
    </View>
  );
}

/** Announces the new position of an item that was moved with keys. */
function useMoveAnnouncement<T>({ items, keyOf, nameOf }: Props<T>): (index: number) => void {
  const moved = useRef<{ key: string; from: number }>(undefined);
  useEffect(() => {
    const { key, from } = moved.current ?? {};
    const index = items.findIndex((item) => keyOf(item) === key);
    const item = items[index];
    if (!item || index === from) return;
    moved.current = undefined;
    const place = { name: nameOf(item), place: index + 1, count: items.length };
    AccessibilityInfo.announceForAccessibility(t('{{name}}, place {{place}} of {{count}}', place));
  });
  return (index) => {
    moved.current = { key: keyOf(items[index] as T), from: index };
  };
}

interface Drag {
  /** Index of the dragged item. */
  index: number;
  aim?: Aim;
}

function partOf(index: number, { index: held, aim }: Partial<Drag> = {}): DragPart | undefined {
  if (index === held) return !aim ? 'held' : 'onto' in aim ? 'landing' : isMove(held, aim.gap) ? 'between' : 'held';
  return aim && 'onto' in aim && aim.onto === index ? 'target' : undefined;
}

/** Moving an item into the gap before or after itself changes nothing. */
const isMove = (index: number, gap: number) => gap !== index && gap !== index + 1;

/** Scale of the dragged item. */
const DRAG_SCALE = 1.1;

const timing = <Value extends Animated.Value | Animated.ValueXY>(value: Value, toValue: number | Point) =>
  Animated.timing(value, { toValue, duration: isMotionReduced() ? 0 : motion.touch, useNativeDriver: false });

interface Point {
  x: number;
  y: number;
}

function release<T>({ items, onRelease }: Props<T>, index: number, aim: Aim): void {
  const dragged = items[index] as T;
  if ('onto' in aim) onRelease([...items], dragged, items[aim.onto]);
  else if (isMove(index, aim.gap)) onRelease(movedTo(items, index, aim.gap), dragged);
}

const styles = StyleSheet.create({
  grid: { width: '100%' },
  resting: { pointerEvents: 'none' },
  cell: { position: 'absolute', userSelect: 'none', WebkitTouchCallout: 'none' },
  held: { zIndex: 2 },
  aside: {
    transitionProperty: 'left, top',
    transitionDuration: `${motion.fade}ms`,
    transitionTimingFunction: motion.curve,
  },
  gap: { position: 'absolute', width: 6, marginLeft: -3, borderRadius: 3, backgroundColor: colour.primary },
});
