// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { countDomUnreadWithUnit, type UnreadReading } from './unread-counters';

const tab = (badge: string) => `<div id="folders-tabs"><div class="menu-horizontal-div-item">All ${badge}</div></div>`;
const telegram = (badge: string) => `${tab(badge)}<div id="column-left"><ul class="chatlist">
  <a class="chatlist-chat"><b class="dialog-subtitle-badge-unread">2</b></a>
  <a class="chatlist-chat"><b class="dialog-subtitle-badge-unread">3</b></a>
  <a class="chatlist-chat"><b class="dialog-subtitle-badge-unread badge-gray">9</b></a>
  <a class="chatlist-chat is-muted"><b class="dialog-subtitle-badge-unread">7</b></a></ul></div>`;
const telegramA = (badge: string) => `<div id="LeftColumn"><div class="TabList"><div class="Tab">${badge}</div></div>
  <div class="chat-list"><b class="ChatBadge">4</b><b class="ChatBadge muted">5</b><b class="ChatBadge pinned"></b></div></div>`;
const gmail = (badge: string, label = '') =>
  `<div class="aim"><a href="https://mail/#inbox" aria-label="${label}">Inbox</a><b class="bsU">${badge}</b></div>`;
const slack = (sidebar: string, rail = '') => `<div class="p-client"><div class="p-channel_sidebar">${sidebar}</div>
  <div class="p-tab_rail">${rail}</div></div>`;
const mention = (text: string) => `<i class="c-mention_badge"><i class="c-mention_badge">${text}</i></i>`;
const discord = (badge: string) => `<nav aria-label="Servers sidebar"><b class="numberBadge-1">${badge}</b>
  <p data-list-item-id="guildsnav___1" aria-label="3 mentions, Team"></p>
  <p data-list-item-id="guildsnav___2" aria-label="2 mentions, Friends"></p></nav>`;

const cases: Array<[name: string, counter: string, title: string, page: string, expected: UnreadReading]> = [
  ['title without a counter', 'unknown', 'Inbox (1,234+)', '', { count: 1_234 }],
  ['title that only looks like a count', 'unknown', 'Inbox (1 234)', '', { count: 0 }],
  ['an object member is no counter', 'constructor', '(2) Chat', '', { count: 2 }],
  ['page without what the counter needs', 'slack', '(2) Slack', '<p>', { count: 2 }],
  ['the title says more', 'slack', '(12) Slack', slack(mention('3') + mention('4')), { count: 12 }],
  ['badges in badges count once', 'slack', 'Slack', slack(mention('3') + mention('4')), { count: 7 }],
  ['the busiest workspace', 'slack', 'Slack', slack('', mention('3') + mention('99+')), { count: 99 }],
  ['badges before labels', 'discord', 'Discord', discord('7'), { count: 7 }],
  ['a shortened badge', 'discord', 'Discord', discord('1k+'), { count: 1_000 }],
  ['labels without badges', 'discord', 'Discord', discord(''), { count: 5 }],
  ['a badge that is too long', 'discord', 'Discord', discord('1,000,000+'), { count: 5 }],
  ['a link to the chats', 'instagram', '', '<a href="/direct/inbox/"><p><b></b><span>6</span></p></a>', { count: 6 }],
  [
    'buttons of the bar',
    'teams',
    '',
    '<div id="teams-app-bar"><button aria-label="Chat 2 unread messages"></button></div>',
    { count: 2 },
  ],
  [
    'marked rows',
    'messenger',
    '',
    '<div aria-label="Chats"><p role="row"><b aria-label="Mark as Read"></b></p><p role="row"></p></div>',
    { count: 1 },
  ],
  [
    'labels of the spaces',
    'googlechat',
    '',
    '<div role="navigation"><p aria-label="Team, 12345678 unread"></p></div>',
    { count: 1_000_000 },
  ],
  ['a zero that can be read', 'gmail', '', gmail('0', '8 unread'), { count: 0 }],
  ['a label without a badge', 'gmail', '', gmail('', '8 unread'), { count: 8 }],
  ['chats of the first folder', 'telegram', '', telegram('<b class="badge">5</b>'), { count: 5, unit: 'chats' }],
  ['chats that are not muted', 'telegram', '', telegram(''), { count: 5, unit: 'messages' }],
  [
    'shortened thousands and a mention',
    'telegram',
    '',
    telegram('').replace('>2<', '>1.2K<').replace('>3<', '>@<'),
    { count: 1_201, unit: 'messages' },
  ],
  ['the other Telegram: folder', 'telegram-a', '', telegramA('<b class="badge">1</b>'), { count: 1, unit: 'chats' }],
  ['the other Telegram: chats', 'telegram-a', '', telegramA(''), { count: 4, unit: 'messages' }],
  [
    'the other Telegram: shortened thousands',
    'telegram-a',
    '',
    telegramA('').replace('>4<', '>1,2\u00a0rb<').replace('muted">5', '">3.4K'),
    { count: 4_600, unit: 'messages' },
  ],
];

for (const [name, counter, title, page, expected] of cases) {
  test(`${counter}: ${name}`, () => {
    document.body.innerHTML = page;
    document.title = title;
    assert.deepEqual(countDomUnreadWithUnit(counter, document), expected);
  });
}
