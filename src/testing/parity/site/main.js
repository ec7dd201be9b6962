// Puts every question to the browser that shows this page, and sends the answers to the server.
import { handProbes } from './hand-probes.js';
import { libraryProbes } from './library-probes.js';
import { networkProbes } from './network-probes.js';
import { storageProbes } from './storage-probes.js';
import { listSurface, windowProbes } from './window-probes.js';
import { workerProbes } from './worker-probes.js';

const LIMIT_MS = 40_000;
/**
 * Starts with what the surface listing found; each probe then adds its answer under its own name.
 */
const answers = listSurface();

async function ask([name, probe]) {
  const silence = new Promise((done) => setTimeout(done, LIMIT_MS, 'no answer'));
  // The inner async function turns a direct throw into a rejection, so either way the answer is
  // text such as `fails: SecurityError`. A silent probe gives `no answer` after 40 seconds.
  const answer = await Promise.race([(async () => probe())(), silence]).catch((error) => `fails: ${error.name}`);
  answers[name] = typeof answer === 'string' ? answer : (JSON.stringify(answer) ?? 'undefined');
}

const probes = { ...windowProbes, ...storageProbes, ...networkProbes, ...workerProbes, ...libraryProbes };
await Promise.all(Object.entries(probes).map(ask));
// One at a time, because these share one mouse, keyboard and field.
for (const probe of Object.entries(handProbes)) await ask(probe);
await fetch('/answers', { method: 'POST', body: JSON.stringify(answers) });
