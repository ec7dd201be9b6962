import assert from 'node:assert/strict';
import { test } from 'vitest';
import { contextDownloadAllowed } from './context-download';

test('the context menu downloads from the web and from the page itself', () => {
  const page = 'https://chat.example.com/room/1';
  const cases: Array<[string, boolean]> = [
    ['https://cdn.example.net/a.png', true],
    ['https://user:secret@cdn.example.net/a.png', false],
    ['DATA:image/svg+xml;base64,AAAA', true],
    ['data:text/html,<b>', false],
    ['data:image/', false],
    ['blob:https://chat.example.com/0a1b', true],
    ['blob:https://other.example.com/0a1b', false],
    ['blob:null/0a1b', false],
    ['file:///etc/passwd', false],
    ['javascript:alert(1)', false],
    ['', false],
  ];
  for (const [item, isAllowed] of cases) assert.equal(contextDownloadAllowed(item, page), isAllowed, item);
  assert.equal(contextDownloadAllowed('blob:https://chat.example.com/0a1b', 'about:blank'), false);
});
