// A program of its own for killed-writer.test.ts: changes a state file without a pause until it is killed.
import { writeSync } from 'node:fs';
import * as v from 'valibot';
import { JsonStore } from './json-store';

const [path, mode] = process.argv.slice(2);
const writesInBackground = mode === 'background';

const store = new JsonStore({
  path: path!,
  schema: v.object({ count: v.number(), copies: v.array(v.number()) }),
  defaults: () => ({ count: 0, copies: [] }),
  debounceMs: writesInBackground ? 1 : 0,
  asyncWrites: writesInBackground,
});
if (store.loadProblem() !== null) throw new Error(`tidak utuh: ${store.loadProblem()}`);

let { count } = store.get();
function write() {
  count++;
  store.set({ count, copies: Array(2_000).fill(count) });
  writeSync(1, `${writesInBackground ? 0 : count}\n`); // what is certain to be on the disk by now
  setImmediate(write);
}
write();
