// What a newcomer starts imports this first: an older Node, as Debian 12 and Ubuntu 24.04 have it, fails at the others.
import { readFileSync } from 'node:fs';

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));
const [major, minor] = engines.node.match(/\d+/g).map(Number);
const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number);
if (ownMajor < major || (ownMajor === major && ownMinor < minor)) {
  console.error(`This needs Node ${major}.${minor} or newer, and yours is ${process.version}. See https://nodejs.org`);
  process.exit(1);
}
