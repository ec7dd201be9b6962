// Lets the core import the text of a page function: `import telegramPage from 'page-function:telegram'`.
// The modules behind src/page-scripts/page-functions/NAME/main.ts become one function that needs nothing else.
import { resolve } from 'node:path';

const PREFIX = 'page-function:';
const folder = resolve(import.meta.dirname, '../src/page-scripts/page-functions');

export const pageFunctions = () => ({
  name: 'page-functions',
  enforce: 'pre',
  resolveId: (id) => (id.startsWith(PREFIX) ? `\0${id}` : null),
  async load(id) {
    if (!id.startsWith(`\0${PREFIX}`)) return null;
    const { build } = await import('esbuild');
    const { outputFiles } = await build({
      stdin: { contents: `import main from './main'; answer = main;`, resolveDir: resolve(folder, id.split(':')[1]) },
      bundle: true,
      format: 'iife',
      target: 'es2023',
      minify: true, // the whole text travels with every call
      write: false,
    });
    const source = `function (request) { let answer; ${outputFiles[0].text} return answer(request); }`;
    return `export default ${JSON.stringify(source)};`;
  },
});
