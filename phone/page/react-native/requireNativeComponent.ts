import { type ComponentType, lazy } from 'react';

/** Native views by name. Their code is loaded when they are first shown. */
const VIEWS: Record<string, ComponentType<never>> = {
  CubismView: lazy(() => import('../RNCubism/CubismView.tsx')),
};

/** Returns the native view with this name. */
export function requireNativeComponent(name: string): ComponentType<never> {
  const view = VIEWS[name];
  if (!view) throw new Error(`This phone has no view "${name}".`);
  return view;
}
