// Guards the borders between the five rooms of src/: who may import whom.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';

const MAY_IMPORT = {
  shared: [],
  ui: ['shared'],
  'page-scripts': ['shared'],
  main: ['shared', 'host/api'],
  host: [],
};
const source = resolve(import.meta.dirname, '../src');
const faults = [];

for (const entry of readdirSync(source, { recursive: true })) {
  const room = entry.split(sep)[0];
  if (!(room in MAY_IMPORT) || !/\.tsx?$/.test(entry) || /\.test\.tsx?$/.test(entry)) continue;
  const text = readFileSync(join(source, entry), 'utf8');
  for (const [, target] of text.matchAll(/(?:from|import)\s*\(?\s*['"](\.[^'"]+)['"]/g)) {
    const imported = relative(source, resolve(source, dirname(entry), target)).replaceAll(sep, '/');
    const isAllowed = [room, ...MAY_IMPORT[room]].some((path) => imported === path || imported.startsWith(`${path}/`));
    if (!isAllowed) faults.push(`src/${entry} imports src/${imported}, which ${room} may not`);
  }
}
for (const fault of faults) console.error(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
