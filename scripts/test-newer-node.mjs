// Runs the unit tests with today's long-term Node, which npm fetches into its own cache.
import { spawnSync } from 'node:child_process';
import { buildChatEngine } from './chat-engine.mjs';
import { ensurePackages, root } from './setup.mjs';

const NODE = `node-linux-${process.arch}@26`;

ensurePackages();
const words = ['exec', '--yes', `--package=${NODE}`, '--', 'node', 'scripts/test.mjs', '--project', 'unit'];
const { status } = spawnSync('npm', [...words, ...process.argv.slice(2)], { cwd: root, stdio: 'inherit' });
await buildChatEngine(); // it and SQLite's addon fit this Node again
process.exitCode = status ?? 1;
