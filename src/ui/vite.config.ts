// Builds the main window's page into dist/ui; `npm run dev:ui` serves it to a plain browser with a stand-in core.
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import { defineConfig, type Plugin } from 'vite';
import { DEFAULT_SETTINGS } from '../shared/app/settings';

const testing = resolve(import.meta.dirname, '../testing');

// Only the development server puts the stand-in before the page's own script, so no built page can hold it.
const standInCore: Plugin = {
  name: 'stand-in-core',
  apply: 'serve',
  configureServer(server) {
    server.middlewares.use('/kit-page', async (_request, response) => {
      const html = await readFile(`${testing}/kit-page/index.html`, 'utf8');
      response.setHeader('content-type', 'text/html');
      response.end(await server.transformIndexHtml('/', html.replace('./', `/@fs${testing}/kit-page/`)));
    });
  },
  transformIndexHtml: () => [
    {
      tag: 'script',
      attrs: { type: 'module', src: `/@fs${testing}/played-core/install-stand-in.ts` },
      injectTo: 'head-prepend',
    },
    { tag: 'link', attrs: { rel: 'icon', href: 'data:,' } }, // a plain browser would ask for one
  ],
};

const settledDefaults: Plugin = {
  name: 'settled-defaults',
  apply: 'build',
  load(id) {
    if (!id.endsWith('/shared/app/default-settings.ts')) return;
    return `export const DEFAULT_SETTINGS = ${JSON.stringify(DEFAULT_SETTINGS)};`;
  },
};

export default defineConfig({
  root: import.meta.dirname,
  base: './',
  plugins: [tailwindcss(), standInCore, settledDefaults],
  esbuild: { jsx: 'automatic' },
  build: {
    outDir: resolve(import.meta.dirname, '../../dist/ui'),
    emptyOutDir: true,
    target: 'chrome120',
    // The browser knows module preloads itself, and the page's content policy allows no inline script.
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 700, // read from the disk, not over a network
    rollupOptions: {
      treeshake: { moduleSideEffects: (id) => !id.includes('/src/shared/') }, // unused schemas may go
      onwarn(warning, warn) {
        // "use client" speaks to servers that draw pages; here there is none.
        if (warning.code !== 'MODULE_LEVEL_DIRECTIVE') warn(warning);
      },
    },
  },
  server: { host: '127.0.0.1' },
});
