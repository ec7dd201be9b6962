import assert from 'node:assert/strict';
import type { LookupFunction } from 'node:net';
import { test } from 'vitest';
import { targetOf } from './proxy-rules';
import { compileProxyScript } from './proxy-script';

const lookup: LookupFunction = (name, _wanted, answer) =>
  name === 'intern.example' ? answer(null, '10.1.2.3', 4) : answer(new Error('unknown'), '');

test('a script decides by the questions that such scripts ask', async () => {
  const script = await compileProxyScript(
    `function FindProxyForURL(url, host) {
      if (isPlainHostName(host) || isInNet(host, "10.0.0.0", "255.0.0.0")) return "DIRECT";
      if (!isResolvable(host) && shExpMatch(url, "https://*.example:8443/*")) return "HTTPS far:1";
      if (dnsDomainIs(host, ".example")) return "PROXY office:8080; DIRECT";
      return myIpAddress();
    }`,
    lookup,
  );
  const ask = (address: string) => script(targetOf(address));
  assert.equal(await ask('http://intern.example/'), 'DIRECT');
  assert.equal(await ask('wss://a.example:8443/'), 'HTTPS far:1');
  assert.equal(await ask('https://a.example/'), 'PROXY office:8080; DIRECT');
  assert.match(await ask('https://elsewhere.test/'), /^\d+\.\d+\.\d+\.\d+$/);
});

test('a script reaches nothing of this computer, and one that fails or does not end is an error', async () => {
  const asked = (body: string) =>
    compileProxyScript(`function FindProxyForURL(url, host) { ${body} }`, lookup).then((script) =>
      script(targetOf('https://a.example/')),
    );
  assert.equal(
    await asked('return [typeof process, typeof require, typeof fetch].join()'),
    'undefined,undefined,undefined',
  );
  await assert.rejects(asked('return missing.thing'));
  await assert.rejects(asked('return 5'));
  await assert.rejects(asked('while (true) {}'));
  await assert.rejects(asked('dnsResolve(host); while (true) {}'));
  await assert.rejects(compileProxyScript('<html>Not found</html>', lookup));
});
