import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin, type UserConfig } from 'vite';
import { icons } from './tools/icons.ts';

const own = (file: string) => fileURLToPath(new URL(file, import.meta.url));

/** What makes React Native code run in a browser: shared by the app and its tests. */
export const reactNative = (dev: boolean): UserConfig => ({
  plugins: [react(), icons(['ph', 'ic', 'mdi'])],
  resolve: {
    alias: [
      { find: /^react-native$/, replacement: own('./phone/page/react-native.ts') },
      // React Navigation listens to the back button in its native files alone.
      { find: /^(\..*\/(?:useBackButton|addCancelListener))$/, replacement: '$1.native' },
      // A fifth of the code that each start would load, for nothing that the app shows.
      {
        find: /^\.+\/(?:Header\/HeaderContainer|Header\/Header|DrawerContent)\.js$/,
        replacement: own('./app/shell/leftOut/headers.tsx'),
      },
      { find: /^\.+\/(?:Screens|ScreenFallback)\.js$/, replacement: own('./app/shell/leftOut/nativeScreens.tsx') },
      { find: /^color$/, replacement: own('./app/shell/leftOut/colours.ts') },
      {
        find: /^\.\/components\/Animated(?:Flat|Section)List\.js$/,
        replacement: own('./app/shell/leftOut/animatedLists.ts'),
      },
    ],
    extensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
    mainFields: ['browser', 'module', 'main'],
  },
  define: { __DEV__: JSON.stringify(dev), global: 'globalThis' },
});

/** The app's code comes while the first lines still run. On a large screen that is the business of the frame. */
const fetchAhead: Plugin = {
  name: 'fetch-ahead',
  transformIndexHtml: {
    order: 'post',
    handler: (_html, { bundle = {} }) =>
      Object.keys(bundle)
        .filter((file) => /\/(start|rolldown-runtime)-[^/]*\.js$/.test(file))
        .map((file) => ({
          tag: 'link',
          attrs: {
            rel: 'modulepreload',
            crossorigin: true,
            href: `/${file}`,
            media: '(max-device-width: 599px), (max-device-height: 479px)',
          },
        })),
  },
};

const app = reactNative(false);

export default defineConfig({
  ...app,
  plugins: [app.plugins, fetchAhead],
  // Manifest, service worker and whatever else has a fixed address. The device serves app/assets itself.
  publicDir: 'phone/page/public',
  build: {
    target: 'es2022',
    outDir: 'dist/page',
    assetsDir: 'code',
    emptyOutDir: true,
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      output: {
        // Whatever every start needs comes in one file, beside the few lines that connect to the device meanwhile.
        codeSplitting: {
          groups: [
            { name: 'connection', test: /phone\/page\/connection\.ts$|vite\/preload-helper/, priority: 2 },
            { name: 'start', test: /app\/shell\/entry\.tsx$/, priority: 1 },
          ],
        },
      },
    },
  },
});
