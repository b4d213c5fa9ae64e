import { connection } from '../../phone/page/connection.ts';
import { isLargeScreen, showPhone } from '../../phone/page/largeScreen.ts';

if (isLargeScreen()) {
  showPhone();
} else {
  // Connects to the device while the code of the app is loading.
  connection.open().catch(console.error);
  const { entry } = await import('./entry.tsx');
  await entry();
}
