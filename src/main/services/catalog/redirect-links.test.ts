import assert from 'node:assert/strict';
import { test } from 'vitest';
import { unwrapRedirect } from './redirect-links';

const TARGET = 'https://example.com/a?b=1';
const wrap = (link: string, target = TARGET) => `${link}${encodeURIComponent(target)}`;
const google = (target: string) => wrap('https://www.google.com/url?q=', target);

test('sees through known redirect links', () => {
  const unwrapped = [
    wrap('https://www.google.co.id/url?sa=t&url='),
    wrap('https://google.com/url/?url=javascript%3Aalert(1)&q='),
    wrap('https://l.facebook.com/l.php?h=x&u='),
    wrap('https://l.messenger.com/l.php?u='),
    wrap('https://l.instagram.com/?e=x&u='),
    wrap('https://www.youtube.com/redirect?event=x&q='),
    wrap('https://www.linkedin.com/redir/redirect?url='),
  ];
  for (const link of unwrapped) assert.equal(unwrapRedirect(link), TARGET, link);

  const ordinary = [
    TARGET,
    wrap('https://mail.google.com/url?q='),
    wrap('https://google.evil.example/url?q='),
    wrap('https://google.blogspot.com/url?q='),
    wrap('https://user@www.google.com/url?q='),
    wrap('https://evilfacebook.com/l.php?u='),
    wrap('https://l.instagram.com/other?u='),
    google('file:///etc/passwd'),
    google(''),
    google(`https://example.com/${'x'.repeat(9_000)}`),
    'not an address',
    null,
  ];
  for (const link of ordinary) assert.equal(unwrapRedirect(link), null, String(link).slice(0, 60));
});

test('follows at most three links, and a chain that breaks leads nowhere', () => {
  assert.equal(unwrapRedirect(google(google(google(TARGET)))), TARGET);
  assert.equal(unwrapRedirect(google(google(google(google(TARGET))))), google(TARGET));
  assert.equal(unwrapRedirect(google(google('nowhere'))), null);
});
