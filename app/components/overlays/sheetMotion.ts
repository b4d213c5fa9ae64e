import { Animated, type GestureResponderEvent, PanResponder, type PanResponderInstance } from 'react-native';
import { isMotionReduced } from '../theme/reducedMotion.ts';

/** Additional distance of a fling, in milliseconds at its speed. */
const FLING = 200;

/** The stop that is nearest to the end of a drag. */
export const nearestStop = (stops: readonly number[], aim: number): number =>
  stops.reduce((best, stop, at) => (Math.abs(stop - aim) < Math.abs((stops[best] ?? 0) - aim) ? at : best), 0);

const isTouch = (event: GestureResponderEvent) => (event.nativeEvent as { type?: string }).type !== 'mousemove';

/**
 * The position and animation of a bottom sheet. The sheet always has its full height, and `hidden` moves it down. So no
 * new layout is needed while it moves.
 */
export class SheetMotion {
  readonly hidden = new Animated.Value(10_000);
  readonly head: PanResponderInstance;
  readonly body: PanResponderInstance;
  /** Set by the sheet. True if its content is scrolled to the top. */
  atFirstLine = true;
  /** Visible heights, ascending; the first is 0: closed. */
  private stops: readonly number[] = [0];
  private at = 0;
  private isMoving = false;

  constructor(private readonly onSettled: (at: number) => void) {
    this.head = this.drags((_, dy) => Math.abs(dy) > 4);
    // Dragging the content moves the sheet up to its highest stop. After that, the content scrolls.
    this.body = this.drags(
      (event, dy) => isTouch(event) && Math.abs(dy) > 6 && (!this.isHighest || this.pullsDown(dy)),
    );
  }

  get height(): number {
    return this.stops.at(-1) ?? 0;
  }

  get isHighest(): boolean {
    return this.at === this.stops.length - 1;
  }

  /** Sets new stops, for example after a rotation. The index of the current stop stays the same. */
  measure(stops: readonly number[]): void {
    this.stops = stops;
    this.at = Math.min(this.at, stops.length - 1);
    // `setValue` would stop the animation, and `onSettled` would never be called.
    if (this.isMoving) this.settle(this.at);
    else this.hidden.setValue(this.height - (stops[this.at] ?? 0));
  }

  settle(at: number, velocity = 0): void {
    this.at = at;
    this.isMoving = true;
    const toValue = this.height - (this.stops[at] ?? 0);
    const done = ({ finished }: { finished: boolean }) => {
      if (!finished) return;
      this.isMoving = false;
      this.onSettled(at);
    };
    if (isMotionReduced()) {
      this.hidden.setValue(toValue);
      done({ finished: true });
      return;
    }
    const still = { restDisplacementThreshold: 0.5, restSpeedThreshold: 5, overshootClamping: true };
    Animated.spring(this.hidden, {
      toValue,
      velocity,
      stiffness: 320,
      damping: 36,
      ...still,
      useNativeDriver: false,
    }).start(done);
  }

  close = (): void => this.settle(0);

  /** Moves to the next stop, for keyboard users. After the highest one comes the lowest. */
  next = (): void => this.settle(this.isHighest ? 1 : this.at + 1);

  private pullsDown(dy: number): boolean {
    return dy > 0 && this.atFirstLine;
  }

  private drags(starts: (event: GestureResponderEvent, dy: number) => boolean): PanResponderInstance {
    return PanResponder.create({
      onMoveShouldSetPanResponder: (event, { dx, dy }) => Math.abs(dy) > Math.abs(dx) && starts(event, dy),
      onPanResponderTerminationRequest: () => false,
      onPanResponderMove: (_, { dy }) => this.hidden.setValue(Math.max(0, this.height - this.visible + dy)),
      onPanResponderRelease: (_, { dy, vy }) =>
        this.settle(nearestStop(this.stops, this.visible - dy - vy * FLING), vy * 1000),
      onPanResponderTerminate: () => this.settle(this.at),
    });
  }

  private get visible(): number {
    return this.stops[this.at] ?? 0;
  }
}
