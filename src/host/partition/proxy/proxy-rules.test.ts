import assert from 'node:assert/strict';
import { test } from 'vitest';
import { decideWay, describeWay, parseProxyTable, targetOf } from './proxy-rules';

const PROXY = 'socks5://[2001:db8::1]:1080';
const VIA = 'SOCKS5 [2001:db8::1]:1080';

const cases: Array<[rules: string, bypass: string, address: string, way: string]> = [
  [PROXY, '<-loopback>', 'https://site.example/', VIA],
  [PROXY, '<-loopback>', 'http://localhost:8080/', VIA],
  [PROXY, '', 'http://localhost:8080/', 'DIRECT'],
  [PROXY, '', 'http://[::1]/', 'DIRECT'],
  [PROXY, 'localhost,<-loopback>', 'http://localhost/', VIA], // the last rule decides
  [PROXY, '<-loopback>,localhost', 'http://localhost/', 'DIRECT'],
  [PROXY, '<local>,<-loopback>', 'http://printer/', 'DIRECT'],
  [PROXY, '*.corp.example,<-loopback>', 'https://a.corp.example/', 'DIRECT'],
  [PROXY, '*.corp.example,<-loopback>', 'https://corp.example/', VIA],
  [PROXY, '.corp.example,<-loopback>', 'wss://a.corp.example/', 'DIRECT'],
  [PROXY, '10.0.0.0/8,fd00::/8,<-loopback>', 'http://10.9.8.7/', 'DIRECT'],
  [PROXY, '10.0.0.0/8,fd00::/8,<-loopback>', 'http://[fd00::5]/', 'DIRECT'],
  [PROXY, '10.0.0.0/8,<-loopback>', 'http://11.0.0.1/', VIA],
  [PROXY, 'https://site.example:8443,<-loopback>', 'https://site.example:8443/', 'DIRECT'],
  [PROXY, 'https://site.example:8443,<-loopback>', 'https://site.example/', VIA],
  [PROXY, 'https://site.example:8443,<-loopback>', 'http://site.example:8443/', VIA],
  ['https://proxy.example', '', 'http://site.example/', 'HTTPS proxy.example:443'],
  ['http://127.0.0.1:0', '<-loopback>', 'http://localhost/', 'PROXY 127.0.0.1:0'],
];
for (const [rules, bypass, address, way] of cases) {
  test(`${address} with ${rules} except "${bypass}" goes ${way}`, () => {
    assert.equal(describeWay(decideWay(targetOf(address), parseProxyTable(rules, bypass))), way);
  });
}

for (const rules of ['', 'ftp://proxy:21', 'http://proxy:99999', 'http://user@proxy:80']) {
  test(`the rules "${rules}" are refused, not taken as a direct route`, () => {
    assert.throws(() => parseProxyTable(rules));
  });
}
