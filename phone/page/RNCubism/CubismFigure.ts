import { Renderer, ShaderSystem } from '@pixi/core';
import { Container } from '@pixi/display';
import { install } from '@pixi/unsafe-eval';
import { skipHello } from '@pixi/utils';
import { type Cubism4InternalModel, Cubism4ModelSettings, config, Live2DModel } from 'pixi-live2d-display/cubism4';
import type { Files } from '../../ports/files.ts';
import { wanted } from '../RNCubism.ts';

/** The highest pixel ratio. More costs time, and the difference isn't visible in motion. */
const MOST_PIXELS = 2;
/** How long an expression takes to change. With reduced motion the figure moves only for this time. */
const CHANGE_MS = 1000;
/** The longest time step: after a pause the animation continues where it stopped. */
const LONGEST_STEP_MS = 100;
const lessMotion = matchMedia('(prefers-reduced-motion: reduce)');

// Replaces code that the library would compile at runtime, which the page's policy forbids.
install({ ShaderSystem });
skipHello();
config.sound = false;

/** Draws a moving Live2D model on a canvas until `end` is called. */
export class CubismFigure {
  private readonly renderer: Renderer;
  private readonly stage = new Container();
  private expression = '';
  private seen = '';
  private changedAt = 0;
  private last = performance.now();
  private frame = 0;

  private constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly model: Live2DModel<Cubism4InternalModel>,
  ) {
    this.renderer = new Renderer({ view: canvas, backgroundAlpha: 0, antialias: true });
    this.stage.addChild(model);
    model.anchor.set(0.5, 0.5);
    model.internalModel.on('beforeModelUpdate', () => this.speak());
    // The expression may belong to the previous figure.
    wanted.expression = '';
    this.frame = requestAnimationFrame(this.draw);
  }

  /** Draws `folder/NAME/NAME.model3.json`. */
  static async load(canvas: HTMLCanvasElement, files: Files, folder: string, name: string): Promise<CubismFigure> {
    const file = `${folder}/${name}/${name}.model3.json`;
    if (!(await files.exists(file))) throw new Error(`There is no Live2D model "${name}" yet.`);
    const [text, address] = await Promise.all([files.readText(file), files.url(file)]);
    const [place = '', version] = address.split('?');
    const settings = new Cubism4ModelSettings({ ...JSON.parse(text), url: '/' });
    const inFolder = (one: string) => one.replace(/^\/+/, '').split('/').map(encodeURIComponent).join('/');
    settings.replaceFiles((one) => `${place.slice(0, place.lastIndexOf('/'))}/${inFolder(one)}?${version}`);
    const model = await Live2DModel.from(settings, { autoInteract: false, autoUpdate: false });
    return new CubismFigure(canvas, model as Live2DModel<Cubism4InternalModel>);
  }

  end(): void {
    cancelAnimationFrame(this.frame);
    this.model.destroy({ children: true, texture: true, baseTexture: true });
    this.renderer.destroy();
  }

  private readonly draw = (now: number): void => {
    this.frame = requestAnimationFrame(this.draw);
    const { clientWidth, clientHeight } = this.canvas;
    // The canvas is hidden.
    if (!clientWidth || !clientHeight) return;
    const looks = JSON.stringify([wanted, clientWidth, clientHeight]);
    if (looks !== this.seen || wanted.speaks) this.changedAt = now;
    this.seen = looks;
    if (lessMotion.matches && now > this.changedAt + CHANGE_MS) return;
    const pixels = Math.min(devicePixelRatio, MOST_PIXELS);
    const [width, height] = [Math.round(clientWidth * pixels), Math.round(clientHeight * pixels)];
    if (this.canvas.width !== width || this.canvas.height !== height) this.renderer.resize(width, height);
    this.model.position.set(width / 2 + (wanted.x * height) / 2, height / 2 - (wanted.y * height) / 2);
    this.model.scale.set((height / this.model.internalModel.height) * wanted.scale);
    if (wanted.expression !== this.expression) {
      this.expression = wanted.expression;
      this.model.expression(this.expression).catch(console.warn);
    }
    this.model.update(Math.min(now - this.last, LONGEST_STEP_MS));
    this.last = now;
    this.renderer.render(this.stage);
  };

  private speak(): void {
    if (!wanted.speaks) return;
    const { coreModel, settings } = this.model.internalModel;
    const second = performance.now() / 1000;
    // The mouth opens and closes like speech, with varying strength.
    const open = Math.abs(Math.sin(second * 9) * Math.sin(second * 2.3 + 1));
    for (const id of settings.getLipSyncParameters() ?? ['ParamMouthOpenY']) coreModel.setParameterValueById(id, open);
  }
}
