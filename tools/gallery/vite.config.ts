import { createReadStream, existsSync } from 'node:fs';
import { join, normalize } from 'node:path';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { reactNative } from '../../vite.config.ts';
import { icons } from '../icons.ts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

/** The app's pictures, where the device serves them. */
const pictures: Plugin = {
  name: 'pictures',
  configurePreviewServer(server) {
    server.middlewares.use('/assets', (request, response, next) => {
      const file = join(here('../../app/assets'), normalize(decodeURIComponent(request.url?.split('?')[0] ?? '')));
      if (!existsSync(file)) return next();
      if (file.endsWith('.svg')) response.setHeader('Content-Type', 'image/svg+xml');
      createReadStream(file).pipe(response);
    });
  },
};

/** Every widget on one page: npx vite build -c tools/gallery/vite.config.ts && npx vite preview -c tools/gallery/vite.config.ts */
export default defineConfig({
  ...reactNative(false),
  root: here('.'),
  plugins: [react(), icons(['ph', 'ic', 'mdi'], ['app/', 'design/', 'phone/page/', 'tools/gallery/']), pictures],
  publicDir: false,
  build: { target: 'es2022', outDir: '/tmp/veyra-gallery', emptyOutDir: true, assetsDir: 'parts' },
});
