import type { Rive, StateMachineInput } from '@rive-app/canvas-lite';
import { type RiveRef, STATE_MACHINE } from '../../services/avatars/RiveAnimations.ts';
import { isMotionReduced } from '../theme/reducedMotion.ts';

/** More can't be seen in motion, but costs as much again. */
const MOST_PIXELS = 2;
/** Half of the screen's frames do for a figure behind a chat, which must scroll at full speed. */
const FRAMES_PER_DRAWING = 2;
/** How long a new face takes. Where the phone asks for less motion, that is all that moves. */
const CHANGE_MS = 1000;

let player: Promise<typeof import('@rive-app/canvas-lite')> | undefined;

async function loadPlayer() {
  const [library, { default: wasm }] = await Promise.all([
    import('@rive-app/canvas-lite'),
    import('@rive-app/canvas-lite/rive.wasm?url'),
  ]);
  library.RuntimeLoader.setWasmUrl(wasm);
  // Nothing comes from elsewhere.
  library.RuntimeLoader.setWasmFallbackUrl(null);
  library.Rive.suppressDeprecationWarnings = ['state-machine-inputs', 'default-state-machine'];
  return library;
}

/** An animation that plays on a canvas, until `end`. What it is told before it has loaded, it does then. */
export class RiveFigure implements RiveRef {
  private readonly loaded: Promise<Rive>;
  private isGone = false;
  private isHidden = false;
  private frames = 0;
  private changedAt = performance.now();

  constructor(
    private readonly canvas: HTMLCanvasElement,
    address: string,
    fit: 'cover',
  ) {
    this.loaded = this.load(address, fit);
    this.loaded.then((rive) => this.play(rive)).catch((error) => console.warn('The animation does not play:', error));
  }

  setInputState(stateMachine: string, input: string, value: boolean | number): void {
    this.tell(stateMachine, input, (found) => {
      found.value = value;
    });
  }

  fireState(stateMachine: string, input: string): void {
    this.tell(stateMachine, input, (found) => found.fire());
  }

  resize(): void {
    this.whenLoaded((rive) => {
      this.changedAt = performance.now();
      rive.resizeDrawingSurfaceToCanvas(Math.min(devicePixelRatio, MOST_PIXELS));
    });
  }

  /** It stands still while nobody sees it. */
  rest(isHidden: boolean): void {
    this.isHidden = isHidden;
  }

  end(): void {
    this.whenLoaded((rive) => rive.cleanup());
    this.isGone = true;
  }

  private play(rive: Rive): void {
    if (this.isGone) return;
    requestAnimationFrame(() => this.play(rive));
    const isStill = isMotionReduced() && performance.now() > this.changedAt + CHANGE_MS;
    if (this.isHidden || isStill || this.frames++ % FRAMES_PER_DRAWING) return;
    rive.drawFrame();
    // It would go on by itself.
    rive.stopRendering();
  }

  private async load(src: string, fit: 'cover'): Promise<Rive> {
    player ??= loadPlayer();
    const { Rive, Layout, Fit, Alignment } = await player.catch((error) => {
      player = undefined;
      throw error;
    });
    return new Promise((resolve, reject) => {
      const rive = new Rive({
        canvas: this.canvas,
        src,
        // Once it is known what the file has.
        autoplay: false,
        // The face keeps its place when the keyboard takes room.
        layout: new Layout({ fit: { cover: Fit.Cover }[fit], alignment: Alignment.TopCenter }),
        shouldDisableRiveListeners: true,
        enableRiveAssetCDN: false,
        onLoad: () => {
          const machines = rive.stateMachineNames;
          const stateMachine = machines.includes(STATE_MACHINE) ? STATE_MACHINE : machines[0];
          if (stateMachine) rive.reset({ stateMachine, autoplay: true });
          else rive.play();
          resolve(rive);
        },
        onLoadError: ({ data }) => reject(new Error(String(data))),
      });
    });
  }

  private tell(stateMachine: string, input: string, act: (found: StateMachineInput) => void): void {
    this.whenLoaded((rive) => {
      this.changedAt = performance.now();
      const found = rive.stateMachineInputs(stateMachine)?.find(({ name }) => name === input);
      if (found) act(found);
    });
  }

  private whenLoaded(act: (rive: Rive) => void): void {
    if (!this.isGone) this.loaded.then(act, () => {});
  }
}
