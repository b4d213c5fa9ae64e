import { Emitter } from '../ports/events.ts';
import type { ControlPageSide, PageOrder } from '../ports/pageSide.ts';
import { activity } from './activity.ts';

type Arguments<Name> = Extract<PageOrder, { name: Name }>['args'];

/** What a check tells this half of the phone. Without checks nothing ever comes. */
class Orders extends Emitter<{ [Order in PageOrder as Order['name']]: Order['args'] }> {
  private readonly latest = new Map<string, unknown>();
  /** This phone is under checks: what needs a real user waits for orders instead. */
  obeyed = false;

  obey(control: ControlPageSide): void {
    this.obeyed = true;
    this.on('appState', ([state]) => activity.order(state));
    control.on('order', ({ name, args }) => {
      this.latest.set(name, args);
      this.emit(name, args);
    });
  }

  last<Name extends PageOrder['name']>(name: Name): Arguments<Name> | undefined {
    return this.latest.get(name) as Arguments<Name> | undefined;
  }
}

export const orders = new Orders();

/** A screen that nothing leads to: the app's shell says how to open one. An earlier order isn't lost. */
export function onOpenRoute(open: (name: string, params?: object) => void): () => void {
  const earlier = orders.last('openRoute');
  if (earlier) open(...earlier);
  return orders.on('openRoute', (args) => open(...args));
}
