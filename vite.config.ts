import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig, type UserConfig } from 'vite';
import { icons } from './tools/icons.ts';

/** What makes React Native code run in a browser: shared by the app and its tests. */
export const reactNative = (dev: boolean): UserConfig => ({
  plugins: [react(), icons(['ph', 'ic', 'mdi'])],
  resolve: {
    alias: [
      {
        find: /^react-native$/,
        replacement: fileURLToPath(new URL('./phone/page/react-native.ts', import.meta.url)),
      },
      // React Navigation listens to the back button in its native files alone.
      { find: /^(\..*\/(?:useBackButton|addCancelListener))$/, replacement: '$1.native' },
      {
        find: /^\.+\/(?:Header\/HeaderContainer|Header\/Header|DrawerContent)\.js$/,
        replacement: fileURLToPath(new URL('./app/shell/withoutHeaders.tsx', import.meta.url)),
      },
    ],
    extensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
    mainFields: ['browser', 'module', 'main'],
  },
  define: { __DEV__: JSON.stringify(dev), global: 'globalThis' },
});

export default defineConfig({
  ...reactNative(false),
  // Manifest, service worker and whatever else has a fixed address. The device serves app/assets itself.
  publicDir: 'phone/page/public',
  build: { target: 'es2022', outDir: 'dist/page', assetsDir: 'code', emptyOutDir: true, chunkSizeWarningLimit: 700 },
});
