import '@fontsource-variable/jetbrains-mono';
import '@fontsource-variable/nunito-sans';
import '@fontsource-variable/nunito-sans/wght-italic.css';
import { AppRegistry } from 'react-native';
import { createAlerts } from '../../phone/page/alerts.tsx';
import { connectPhone } from '../../phone/ports/phone.ts';
import { Actions } from './screens/Actions.tsx';
import { Apps } from './screens/Apps.tsx';
import { Chat } from './screens/Chat.tsx';
import { Engine } from './screens/Engine.tsx';
import { FirstRun } from './screens/FirstRun.tsx';
import { Forms } from './screens/Forms.tsx';
import { History } from './screens/History.tsx';
import { Home } from './screens/Home.tsx';
import { Instruction } from './screens/Instruction.tsx';
import { LongOperation } from './screens/LongOperation.tsx';
import { Moving } from './screens/Moving.tsx';
import { Settings } from './screens/Settings.tsx';
import { Texts } from './screens/Texts.tsx';

const done = async () => {};
connectPhone({
  alerts: createAlerts(),
  clipboard: { setText: done },
  links: { open: async (address) => void window.open(address) },
  files: { url: () => Promise.reject(new Error('The gallery has no files.')) } as never,
  awake: { hold: done, release: done },
  screen: { getBrightness: async () => 1, setBrightness: done },
});

const screens = {
  home: Home,
  chat: Chat,
  sheet: Actions,
  history: History,
  'first-run': FirstRun,
  apps: Apps,
  engine: Engine,
  dialog: Instruction,
  forms: Forms,
  settings: Settings,
  texts: Texts,
  moving: Moving,
  operation: LongOperation,
};
const Screen = screens[location.hash.slice(1) as keyof typeof screens] ?? Home;

AppRegistry.registerComponent('gallery', () => Screen);
AppRegistry.runApplication('gallery', { rootTag: document.getElementById('root') });
