import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin, type UserConfig } from 'vite';
import { icons } from './tools/icons.ts';
import { pythonMemory } from './tools/pythonMemory.ts';
import { replaceInLibraries } from './tools/replaceInLibraries.ts';

const own = (file: string) => fileURLToPath(new URL(file, import.meta.url));

/** Inside libraries: what they would do otherwise, or not at all. */
const REPLACED = {
  // React Navigation listens to the back button in its native files alone.
  '/useBackButton': '$&.native',
  '/addCancelListener': '$&.native',
  // A fifth of the code that each start would load, for nothing that the app shows.
  '/Header/HeaderContainer.js': own('./app/shell/libraryStubs/headers.tsx'),
  '/Header/Header.js': own('./app/shell/libraryStubs/headers.tsx'),
  '/DrawerContent.js': own('./app/shell/libraryStubs/headers.tsx'),
  '/Screens.js': own('./app/shell/libraryStubs/nativeScreens.tsx'),
  '/ScreenFallback.js': own('./app/shell/libraryStubs/nativeScreens.tsx'),
  color: own('./app/shell/libraryStubs/colours.ts'),
  '/components/AnimatedFlatList.js': own('./app/shell/libraryStubs/animatedLists.ts'),
  '/components/AnimatedSectionList.js': own('./app/shell/libraryStubs/animatedLists.ts'),
};

/** What makes React Native code run in a browser: shared by the app and its tests. */
export const reactNative = (dev: boolean): UserConfig => ({
  plugins: [react(), icons(['ph', 'ic', 'mdi']), replaceInLibraries(REPLACED)],
  resolve: {
    alias: [{ find: /^react-native$/, replacement: own('./phone/page/react-native.ts') }],
    extensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
    mainFields: ['browser', 'module', 'main'],
  },
  // Otherwise a configuration in any folder above this one would be run.
  css: { postcss: {} },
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
  plugins: [app.plugins, fetchAhead, pythonMemory(own('./dist'))],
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
