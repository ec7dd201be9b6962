import { afterAll, beforeAll, describe } from 'vitest';
import { testCookies } from './contract/cookies';
import type { ContractDesk } from './contract/desk';
import { testMessages } from './contract/messages';
import { testNavigation } from './contract/navigation';
import { createContractDesk, type RealDesk, startRealDesk } from './contract/real-desk';
import { testWindows } from './contract/windows';

let desk: RealDesk;
let run: Awaited<ReturnType<RealDesk['start']>>;
let contract: ContractDesk;

beforeAll(async () => {
  desk = await startRealDesk();
  run = await desk.start();
  contract = createContractDesk(desk, run.host);
});
afterAll(async () => {
  await run?.end();
  await desk?.stop();
  for (const error of desk.errors) console.log(error);
});

describe('the desktop over the browser', () => {
  testNavigation(() => contract);
  testMessages(() => contract);
  testWindows(() => contract);
  testCookies(() => contract);
});
