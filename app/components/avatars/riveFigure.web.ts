import type { Rive, StateMachineInput } from '@rive-app/canvas-lite';
import { type RiveRef, STATE_MACHINE } from '../../services/avatars/RiveAnimations.ts';
import { isMotionReduced } from '../theme/reducedMotion.ts';

/** Maximum pixel ratio. A higher one isn't visible in motion, but slower. */
const MAX_PIXEL_RATIO = 2;
/** Draws only every second frame, so that the chat scrolls smoothly. */
const FRAMES_PER_DRAWING = 2;
/** Duration of a change. With reduced motion, the figure moves only for this time after a change. */
const CHANGE_MS = 1000;

let player: Promise<typeof import('@rive-app/canvas-lite')> | undefined;

async function loadPlayer() {
  const [library, { default: wasm }] = await Promise.all([
    import('@rive-app/canvas-lite'),
    import('@rive-app/canvas-lite/rive.wasm?url'),
  ]);
  library.RuntimeLoader.setWasmUrl(wasm);
  // Prevents a download from the library's server.
  library.RuntimeLoader.setWasmFallbackUrl(null);
  library.Rive.suppressDeprecationWarnings = ['state-machine-inputs', 'default-state-machine'];
  return library;
}

/**
 * Plays an animation on a canvas until `end` is called. Inputs that are set before it has loaded are applied
 * afterwards.
 */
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
      rive.resizeDrawingSurfaceToCanvas(Math.min(devicePixelRatio, MAX_PIXEL_RATIO));
    });
  }

  /** Pauses the animation while it is hidden. */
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
    // Otherwise it would continue by itself.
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
        // Started when the content of the file is known.
        autoplay: false,
        // Aligned at the top, so that the face stays visible when the keyboard opens.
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
