import { connection } from '../../phone/page/connection.ts';
import { isLargeScreen, showPhone } from '../../phone/page/largeScreen.ts';

// An address with a new key differs in its end alone, for which browsers load no page anew.
addEventListener('hashchange', () => location.reload());

if (isLargeScreen()) {
  showPhone();
} else {
  // The device answers while the app's code arrives.
  connection.open().catch(console.error);
  const { entry } = await import('./entry.tsx');
  await entry();
}
