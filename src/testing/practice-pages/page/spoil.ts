// Runs first. Breaks built-ins of the page's own world, as a site may do; code in an isolated world must not notice.
import { readSetup } from './read-setup';

Object.assign(globalThis, { soundJSON: JSON, soundPromise: Promise });
const { spoilsBuiltIns } = readSetup();

for (const { prototype } of [Document, DocumentFragment, Element]) {
  const { querySelector, querySelectorAll } = prototype;
  Object.assign(prototype, { soundQuerySelector: querySelector, soundQuerySelectorAll: querySelectorAll });
  if (spoilsBuiltIns) Object.assign(prototype, { querySelector: () => null, querySelectorAll: () => [] });
}
if (spoilsBuiltIns) {
  Object.assign(globalThis, { JSON: { parse: () => null, stringify: () => '"spoilt"' }, Promise: class {} });
}
