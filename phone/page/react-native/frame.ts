// On a wide window the page's body is a frame of phone size (see index.html). This makes that frame the whole screen
// for everything that runs in it: window dimensions, places of elements and touches all count from its corner.
import type { Dimensions, ScaledSize } from 'react-native';
import { Dimensions as WebDimensions } from 'react-native-web';

type Listener = Parameters<typeof Dimensions.addEventListener>[1];

const wholeWindow = WebDimensions.get.bind(WebDimensions);
const listen = WebDimensions.addEventListener.bind(WebDimensions);
/** The text size that the user chose in the browser; 1 is the usual one. */
const fontScale = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1;
let last: ScaledSize | undefined;

function frameSize(): ScaledSize {
  const outer = wholeWindow('window');
  const { clientWidth, clientHeight } = document.body;
  const width = Math.min(outer.width, clientWidth || outer.width);
  const height = Math.min(outer.height, clientHeight || outer.height);
  // The same object for the same size: React compares it.
  if (last?.width !== width || last.height !== height || last.scale !== outer.scale) {
    last = { ...outer, width, height, fontScale };
  }
  return last;
}

Object.assign(WebDimensions, {
  get: frameSize,
  addEventListener: (type: 'change', listener: Listener) =>
    listen(type, () => listener({ window: frameSize(), screen: frameSize() })),
});

const placeInWindow = Element.prototype.getBoundingClientRect;
let corner: DOMRect | undefined;
const frameCorner = () => {
  corner ??= placeInWindow.call(document.body);
  return corner;
};
addEventListener('resize', () => {
  corner = undefined;
});

Element.prototype.getBoundingClientRect = function () {
  const place = placeInWindow.call(this);
  const { left, top } = frameCorner();
  return left || top ? new DOMRect(place.x - left, place.y - top, place.width, place.height) : place;
};

for (const { prototype } of [globalThis.MouseEvent, globalThis.Touch].filter(Boolean)) {
  for (const name of ['clientX', 'clientY', 'pageX', 'pageY'] as const) {
    const inWindow = Object.getOwnPropertyDescriptor(prototype, name)?.get;
    if (!inWindow) continue;
    const side = name.endsWith('X') ? 'left' : 'top';
    Object.defineProperty(prototype, name, {
      configurable: true,
      get() {
        return inWindow.call(this) - frameCorner()[side];
      },
    });
  }
}
