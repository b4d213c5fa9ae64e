import { Fragment, type ReactNode } from 'react';
import { render } from 'react-native-web';

/** What the phone itself shows over the app, in a React root of its own, so that it works from anywhere. */
const shown = new Map<number, ReactNode>();
const place = document.body.appendChild(document.createElement('div'));
// Screen readers say what appears in a place that they know already. Dialogs have places of their own.
place.ariaLive = 'polite';
let root: { render(element: ReactNode): void } | undefined;
let next = 0;

function draw() {
  root ??= render(null, place);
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

/** Shows something until it gives its answer. */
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
