import '@fontsource-variable/nunito-sans';
import '@fontsource-variable/nunito-sans/wght-italic.css';
import { startPhone } from '../../phone/page/start.ts';
import { entry } from './entry.tsx';

await startPhone();
entry();
