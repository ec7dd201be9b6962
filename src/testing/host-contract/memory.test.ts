// The desktop in memory keeps the same promises as the real one.
import { describe } from 'vitest';
import type { Page } from '../../host/api';
import { createMemoryHost } from '../memory-host/memory-host';
import { testCookies } from './cookies';
import type { ContractDesk, PageActor } from './desk';
import { testMessages } from './messages';
import { testNavigation } from './navigation';
import { testWindows } from './windows';

const brokenAddress = 'http://nowhere.invalid/';
const host = createMemoryHost({
  report() {},
  loadDocument(url) {
    if (url === brokenAddress) return { error: { code: -105, description: 'ERR_NAME_NOT_RESOLVED' } };
    return { title: new URL(url).pathname.slice(1) || 'home' };
  },
});
host.app.onAllWindowsClosed(() => {});

function act(page: Page): PageActor {
  const drive = host.drive.page(page);
  return {
    navigate: drive.navigate,
    pushAddress: async (address) => drive.navigateInPage(address),
    openWindow: async (address) => drive.openWindow(address),
    message: async (name, ...words) => drive.message(name, ...words),
    request: drive.request,
    question: drive.question,
    received: async (name) => drive.received.filter((sent) => sent.name === name).map(({ payload }) => payload),
    setTitle: async (title) => drive.setTitle(title),
  };
}

const desk: ContractDesk = {
  host,
  sites: { first: 'http://first.test', second: 'http://second.test' },
  brokenAddress,
  act,
};
describe('desktop in memory', () => {
  testNavigation(() => desk);
  testMessages(() => desk);
  testWindows(() => desk);
  testCookies(() => desk);
});
