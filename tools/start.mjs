import { build } from './build.mjs';
import { install } from './install.mjs';

install();
await build();
await import('../dist/device/main.js');
