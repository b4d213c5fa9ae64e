import { type ComponentType, lazy } from 'react';

/** The phone's own views, each loaded when it first shows. */
const VIEWS: Record<string, ComponentType<never>> = {
  CubismView: lazy(() => import('../RNCubism/CubismView.tsx')),
};

/** A view that the phone draws, by its name. */
export function requireNativeComponent(name: string): ComponentType<never> {
  const view = VIEWS[name];
  if (!view) throw new Error(`This phone has no view "${name}".`);
  return view;
}
