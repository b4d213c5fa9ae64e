import { AppRegistry } from 'react-native';
import { phone } from '../../phone/ports/phone.ts';
import { appLock } from '../services/startup/AppLock.ts';

/** The phone opens the assistant over the app, behind the same lock, and closes it. */
export function openAssistantOnEntry(component: string): void {
  let close = () => {};
  phone.entries.on('assistant', async (entry) => {
    // What is being talked about goes on.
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

/** The returned function removes it, and its closing steps run. */
function show(component: string, entry: object): () => void {
  const focused = document.activeElement as HTMLElement | null;
  const rootTag = document.body.appendChild(document.createElement('div'));
  let close = () => {
    close = () => {};
    stopHearing();
    AppRegistry.unmountApplicationComponentAtRootTag(tree as number);
    rootTag.remove();
    focused?.focus({ preventScroll: true });
  };
  const onClose = () => close();
  const stopHearing = appLock.onFailure(onClose);
  const tree: unknown = AppRegistry.runApplication(component, { rootTag, initialProps: { ...entry, onClose } });
  return onClose;
}
