import { AppRegistry } from 'react-native';
import { phone } from '../../phone/ports/phone.ts';
import type { Target } from '../components/navigation/routes.ts';
import { appLock } from '../services/startup/AppLock.ts';
import { navigate } from './navigator.ts';

/** Opens and closes the assistant when the device requests it. The app lock applies to it too. */
export function openAssistantOnEntry(component: string): void {
  let close = () => {};
  phone.entries.on('assistant', async (entry) => {
    // The assistant is open already, so its chat continues.
    if (!entry.initialMessage && document.querySelector(`[data-testid="${component}"]`)) return;
    close();
    let isWanted = true;
    close = () => {
      isWanted = false;
    };
    if ((await appLock.localAuth()) && isWanted) close = show(component, entry);
  });
  phone.entries.on('assistantClosed', () => close());
}

/** Returns a function that closes it. */
function show(component: string, entry: object): () => void {
  const focused = document.activeElement as HTMLElement | null;
  const rootTag = document.body.appendChild(document.createElement('div'));
  let close = () => {
    close = () => {};
    AppRegistry.unmountApplicationComponentAtRootTag(tree as number);
    rootTag.remove();
    focused?.focus({ preventScroll: true });
  };
  const onClose = () => close();
  const onOpenScreen = (target: Target) => {
    onClose();
    navigate(target);
  };
  const tree: unknown = AppRegistry.runApplication(component, {
    rootTag,
    initialProps: { ...entry, onClose, onOpenScreen },
  });
  return onClose;
}
