import { Fragment, type ReactNode } from 'react';
import { render } from 'react-native-web';

/** Elements that the phone shows over the app. They have their own React root, so any code can show them. */
const shown = new Map<number, ReactNode>();
export const overlays = document.body.appendChild(document.createElement('div'));
// Screen readers only announce changes in live regions that already exist.
overlays.ariaLive = 'polite';
let root: { render(element: ReactNode): void } | undefined;
let next = 0;

function draw() {
  root ??= render(null, overlays);
  root.render([...shown].map(([id, element]) => <Fragment key={id}>{element}</Fragment>));
}

export interface Overlay {
  update(element: ReactNode): void;
  close(): void;
}

export function overlay(element: ReactNode): Overlay {
  const id = next++;
  const update = (changed: ReactNode) => {
    shown.set(id, changed);
    draw();
  };
  update(element);
  return {
    update,
    close() {
      shown.delete(id);
      draw();
    },
  };
}

/** Shows an element until it calls `answer`. */
export function ask<Answer>(element: (answer: (value: Answer) => void) => ReactNode): Promise<Answer> {
  return new Promise((resolve) => {
    const asked = overlay(
      element((value) => {
        asked.close();
        resolve(value);
      }),
    );
  });
}
