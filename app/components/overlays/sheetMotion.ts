import { Animated, type GestureResponderEvent, PanResponder, type PanResponderInstance } from 'react-native';
import { isMotionReduced } from '../theme/reducedMotion.ts';

/** How much a fling adds to the way that the finger went. */
const FLING = 200;

/** The stop nearest to where a drag was heading. */
export const nearestStop = (stops: readonly number[], aim: number): number =>
  stops.reduce((best, stop, at) => (Math.abs(stop - aim) < Math.abs((stops[best] ?? 0) - aim) ? at : best), 0);

const isTouch = (event: GestureResponderEvent) => (event.nativeEvent as { type?: string }).type !== 'mousemove';

/**
 * Where a bottom sheet stands and how it gets there. The sheet always has its full height and is pushed down by
 * `hidden`, so a moving sheet lays nothing out anew.
 */
export class SheetMotion {
  readonly hidden = new Animated.Value(10_000);
  readonly head: PanResponderInstance;
  readonly body: PanResponderInstance;
  /** Set by the sheet: its content stands at its first line. */
  atFirstLine = true;
  /** Visible heights, ascending; the first is 0: closed. */
  private stops: readonly number[] = [0];
  private at = 0;

  constructor(private readonly onSettled: (at: number) => void) {
    this.head = this.drags((_, dy) => Math.abs(dy) > 4);
    // The content moves the sheet until it stands highest, then it scrolls.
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

  /** New stops, as when the window turns: the sheet stays at its own. */
  measure(stops: readonly number[]): void {
    this.stops = stops;
    this.at = Math.min(this.at, stops.length - 1);
    this.hidden.setValue(this.height - (stops[this.at] ?? 0));
  }

  settle(at: number, velocity = 0): void {
    this.at = at;
    const toValue = this.height - (this.stops[at] ?? 0);
    const done = ({ finished }: { finished: boolean }) => finished && this.onSettled(at);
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

  /** From stop to stop, for the keyboard: above the highest comes the lowest. */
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
