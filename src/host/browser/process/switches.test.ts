import assert from 'node:assert/strict';
import { test } from 'vitest';
import { resolveSwitches, type SwitchFacts } from './switches';

const facts: SwitchFacts = {
  appName: 'Halvana',
  profileFolder: '/data/browser',
  proxyServer: 'http://127.0.0.1:9',
  installFrom: null,
  isRoot: false,
  hasX11: true,
  isSandboxed: true,
  hasHardwareAcceleration: true,
  userAgent: '',
  language: 'id-ID',
  passwordStore: null,
  own: new Map(),
};

test('keeps the sandbox for everyone but root, opens no port, and lets no traffic pass by the router', () => {
  const switches = resolveSwitches(facts);
  assert.ok(!switches.some((word) => /^--(?:no-sandbox|remote-debugging-port)/.test(word)));
  assert.ok(switches.includes('--proxy-server=http://127.0.0.1:9'));
  assert.ok(switches.includes('--proxy-bypass-list=<-loopback>'));
  assert.ok(resolveSwitches({ ...facts, isRoot: true }).includes('--no-sandbox'));
});

test('adds what the core disables to what the host disables', () => {
  const own = new Map([['disable-features', 'Autofill']]);
  const [list = ''] = resolveSwitches({ ...facts, own }).filter((word) => word.startsWith('--disable-features='));
  assert.match(list, /=Translate,.*,Autofill$/);
});
