// Stands in for the person's browser: writes down where it is led, and loads no other page.
import { appendFileSync } from 'node:fs';

const [list, address] = process.argv.slice(2);
const isOnThisComputer = new URL(address).hostname === '127.0.0.1';
const answer = isOnThisComputer ? await fetch(address, { redirect: 'manual' }).catch(() => null) : null;
appendFileSync(list, `${answer?.headers.get('location') ?? address}\n`);
