import '@fontsource-variable/nunito-sans';
import '@fontsource-variable/nunito-sans/wght-italic.css';
import { AppRegistry } from 'react-native';
import { createAlerts } from '../../phone/page/alerts.tsx';
import { connectPhone } from '../../phone/ports/phone.ts';
import { Controls } from './pages/Controls.tsx';
import { Forms } from './pages/Forms.tsx';
import { Moving } from './pages/Moving.tsx';
import { Overlays } from './pages/Overlays.tsx';
import { Rows } from './pages/Rows.tsx';
import { Settings } from './pages/Settings.tsx';
import { Texts } from './pages/Texts.tsx';

const done = async () => {};
connectPhone({
  alerts: createAlerts(),
  clipboard: { setText: done },
  links: { open: async (address) => void window.open(address) },
  files: { url: () => Promise.reject(new Error('The gallery has no files.')) } as never,
  awake: { hold: done, release: done },
  screen: { getBrightness: async () => 1, setBrightness: done },
});

const pages = {
  rows: Rows,
  controls: Controls,
  forms: Forms,
  settings: Settings,
  texts: Texts,
  moving: Moving,
  overlays: Overlays,
};
const Page = pages[location.hash.slice(1) as keyof typeof pages] ?? Rows;

AppRegistry.registerComponent('gallery', () => Page);
AppRegistry.runApplication('gallery', { rootTag: document.getElementById('root') });
