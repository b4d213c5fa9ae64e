import {
  type CSSProperties,
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useContext,
  useState,
} from 'react';
import { useJustOpened } from './useJustOpened.ts';

/** Some people double-click this slowly. */
const SLOW_DOUBLE_CLICK_MS = 1000;
/** A window that opens later than this after a press has opened by itself. */
const OPENS_WITHIN_MS = 1000;
/** In pixels. */
const NEARBY = 24;
/** The corners of a square would cover the next button, such as "Delete" in a message's menu. */
const ROUND = { width: 2 * NEARBY, height: 2 * NEARBY, borderRadius: NEARBY };

/** The user's last press. Keys have no place. */
interface Press {
  at: number;
  place?: { left: number; top: number };
}
let last: Press = { at: Number.NEGATIVE_INFINITY };
/** Time of the last key that presses nothing, such as an arrow key. */
let movedAt = Number.NEGATIVE_INFINITY;

const isPressKey = ({ key }: { key: string }) => key === 'Enter' || key === ' ';

addEventListener(
  'pointerdown',
  ({ clientX, clientY }) => {
    last = { at: performance.now(), place: { left: clientX - NEARBY, top: clientY - NEARBY } };
  },
  { capture: true },
);
addEventListener(
  'keydown',
  (event) => {
    if (isPressKey(event)) last = { at: performance.now() };
    else movedAt = performance.now();
  },
  { capture: true },
);

/** Other windows were usually opened by the user. */
export const IsAlert = createContext(false);

/**
 * Ignores presses that were meant for what was there before the window opened: the second half of a double click, which
 * could press "Delete", and in alerts and in windows that open by themselves any press at first.
 */
export function PressGuard({ children }: { children: ReactNode }) {
  const isAlert = useContext(IsAlert);
  const [openedAt] = useState(() => performance.now());
  const [opener] = useState(() => (openedAt - last.at < OPENS_WITHIN_MS ? last : undefined));
  const isNew = useJustOpened();
  const isRecent = useJustOpened(SLOW_DOUBLE_CLICK_MS);
  const ignoresAll = isNew && (isAlert || !opener);

  const ignoreKey = (event: KeyboardEvent) => {
    const isStray = ignoresAll || (isNew && movedAt < openedAt);
    if (!isStray || !isPressKey(event) || (event.target as Element).matches('input, textarea')) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <div style={{ display: 'contents' }} onKeyDownCapture={ignoreKey}>
      {children}
      {ignoresAll ? <Cover inset={0} /> : null}
      {isRecent && opener?.place ? <Cover {...opener.place} {...ROUND} /> : null}
    </div>
  );
}

const Cover = (place: CSSProperties) => (
  <div aria-hidden style={{ position: 'absolute', zIndex: 1, ...place }} onMouseDown={keepFocus} />
);

const keepFocus = (event: MouseEvent) => event.preventDefault();
