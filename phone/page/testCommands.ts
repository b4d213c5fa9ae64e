import { Emitter } from '../ports/events.ts';
import type { ControlPageSide, TestCommand } from '../ports/pageSide.ts';
import { activity } from './activity.ts';

type Arguments<Name> = Extract<TestCommand, { name: Name }>['args'];

/** Commands from tests, such as "the user says this". There are none outside tests. */
class TestCommands extends Emitter<{ [Command in TestCommand as Command['name']]: Command['args'] }> {
  private readonly latest = new Map<string, unknown>();
  /** Features that need a real user wait for commands instead. */
  isUnderTest = false;

  follow(control: ControlPageSide): void {
    this.isUnderTest = true;
    this.on('appState', ([state]) => activity.override(state));
    control.on('command', ({ name, args }) => {
      this.latest.set(name, args);
      this.emit(name, args);
    });
  }

  last<Name extends TestCommand['name']>(name: Name): Arguments<Name> | undefined {
    return this.latest.get(name) as Arguments<Name> | undefined;
  }
}

export const testCommands = new TestCommands();

/** `open` shows a screen of the app. It is also called for a command that came earlier. */
export function onOpenRoute(open: (name: string, params?: object) => void): () => void {
  const earlier = testCommands.last('openRoute');
  if (earlier) open(...earlier);
  return testCommands.on('openRoute', (args) => open(...args));
}
