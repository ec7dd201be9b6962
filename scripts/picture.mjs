// Saves a picture of the running application's window: `npm run picture -- FILE.png`.
import { readFileSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { userDataFolder } from './user-data.mjs';

const file = process.argv[2];
if (!file) fail('Which file? npm run picture -- FILE.png');

const note = join(userDataFolder(), 'instance.json');
const picture = await askRunningApplication(note).catch((error) => fail(`No running application: ${error.message}`));
if (picture.length === 0)
  fail('The application gave no picture. Either it still starts, or it is a release: those give none.');
writeFileSync(file, picture);
console.log(`Saved ${file}`);

async function askRunningApplication(notePath) {
  const { socket: address } = JSON.parse(readFileSync(notePath, 'utf8'));
  const socket = connect(address);
  socket.setTimeout(10_000, () => socket.destroy(new Error('it does not answer')));
  socket.write('picture\n');
  const parts = [];
  for await (const part of socket) parts.push(part);
  return Buffer.concat(parts);
}

function fail(text) {
  console.error(text);
  process.exit(1);
}
