import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Headers } from '../api';
import { introduceRequest } from './request-introduction';

const CHROME = 'Mozilla/5.0 Chrome/156.0';
const FIREFOX = 'Mozilla/5.0 Gecko/20100101 Firefox/140.0';
const german = { userAgent: CHROME, languages: ['de-DE', 'de'], browserUserAgent: CHROME };
const fromBrowser: Headers = [
  ['User-Agent', CHROME],
  ['sec-ch-ua', '"Chromium";v="156"'],
  ['Accept', '*/*'],
];

test('a request that the browser would introduce by itself speaks for its service', () => {
  assert.deepEqual(introduceRequest(fromBrowser, german), [...fromBrowser, ['Accept-Language', 'de-DE,de;q=0.9']]);
  assert.deepEqual(introduceRequest(fromBrowser, { ...german, languages: [], userAgent: FIREFOX }), [
    ['Accept', '*/*'],
    ['User-Agent', FIREFOX],
  ]);
});

test('what a page says itself is left alone', () => {
  const told: Headers = [
    ['accept-language', 'fr'],
    ['user-agent', 'Own'],
  ];
  assert.equal(introduceRequest(told, { ...german, userAgent: FIREFOX }), null);
});
