import { connection } from '../../phone/page/connection.ts';
import { isLargeScreen, showPhone } from '../../phone/page/largeScreen.ts';

if (isLargeScreen()) {
  showPhone();
} else {
  // The device answers while the app's code arrives.
  connection.open().catch(console.error);
  const { entry } = await import('./entry.tsx');
  await entry();
}
