import type { RNCubism } from '../ports/RNCubism.ts';

/** The wanted state. The figure that is shown reads it before each frame. */
export const wanted = { scale: 1, x: 0, y: 0, speaks: false, expression: '' };

export const cubism: RNCubism = {
  startLipSync() {
    wanted.speaks = true;
  },
  stopLipSync() {
    wanted.speaks = false;
  },
  setExpression(name) {
    wanted.expression = name;
  },
  setModelScale(scale) {
    wanted.scale = scale;
  },
  setModelTranslateX(distance) {
    wanted.x = distance;
  },
  setModelTranslateY(distance) {
    wanted.y = distance;
  },
};
