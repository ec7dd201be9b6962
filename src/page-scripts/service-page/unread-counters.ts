// Reads unread counts from the pages of services whose title does not tell them. The selectors follow those pages as
// they are; when a service changes its page, its counter finds nothing and the title alone counts.
import type { UnreadUnit } from '../../shared/services/catalog';
import { clampUnread } from '../../shared/services/title-unread';
import { badgeNumber, parseCount, readTelegramBadge, shortBadgeNumber } from './badges';

export type UnreadReading = { count: number; unit?: UnreadUnit };
/** Null: the page does not show what the counter needs. */
type Counter = (page: ParentNode) => number | UnreadReading | null;

const LABEL_COUNT =
  /(\d[\d.,]*)\+?\s*(?:unread|new|mention|notification|message|belum dibaca|baru|sebutan|notifikasi|pesan)/i;

/** The first match of the first selector that finds any. */
function first(root: ParentNode, ...selectors: string[]): Element | null {
  for (const selector of selectors) {
    const found = root.querySelector(selector);
    if (found) return found;
  }
  return null;
}
const all = (root: ParentNode, ...selectors: string[]) => [...root.querySelectorAll(selectors.join())];
/** Badges often lie in badges: each counts once. */
const outermost = (elements: Element[]) =>
  elements.filter((element) => !elements.some((other) => other !== element && other.contains(element)));

export function labelNumber(element: Element): number | null {
  for (const name of ['aria-label', 'title', 'data-tooltip']) {
    const [, number] = element.getAttribute(name)?.match(LABEL_COUNT) ?? [];
    if (number) return parseCount(number);
  }
  return null;
}

const sum = (counts: ReadonlyArray<number | null>) => counts.reduce<number>((total, count) => total + (count ?? 0), 0);
const largest = (counts: ReadonlyArray<number | null>) => Math.max(0, ...counts.map((count) => count ?? 0));
const sumBadges = (elements: Element[], read = badgeNumber) => sum(outermost(elements).map(read));

export const DOM_UNREAD_COUNTERS: Readonly<Record<string, Counter>> = {
  slack(page) {
    const sidebar = '[data-qa="channel_sidebar"]';
    if (!first(page, '.p-client', '.p-client_workspace', '.p-channel_sidebar', sidebar)) return null;
    const badges = all(
      page,
      '.p-channel_sidebar .c-mention_badge',
      '.p-channel_sidebar__badge',
      `${sidebar} .c-mention_badge`,
      `${sidebar} [data-qa="mention_badge"]`,
    );
    if (badges.length > 0) return sumBadges(badges);
    const workspaces = all(
      page,
      '.p-tab_rail .c-mention_badge',
      '[data-qa="tab_rail"] .c-mention_badge',
      '.p-tab_rail__button__badge',
    );
    return largest(outermost(workspaces).map(badgeNumber));
  },

  discord(page) {
    const servers = first(
      page,
      '[data-list-id="guildsnav"]',
      'nav[aria-label*="Servers" i]',
      'nav[aria-label*="Server" i]',
    );
    if (!servers) return null;
    const badges = all(servers, '[class*="numberBadge"]', '[class*="lowerBadge"] [class*="badge"]');
    const labelled = () => all(servers, '[data-list-item-id^="guildsnav___"][aria-label]', '[aria-label*="mention" i]');
    return sumBadges(badges, shortBadgeNumber) || sum(labelled().map(labelNumber));
  },

  instagram(page) {
    const links = all(page, 'a[href*="/direct/inbox"]', 'a[href^="/direct/"]');
    if (links.length === 0) return null;
    const badges = links
      .flatMap((link) => all(link, 'span', 'div'))
      .filter((element) => element.childElementCount === 0);
    return largest([...links.map(labelNumber), ...badges.map(badgeNumber)]);
  },

  teams(page) {
    const bar = first(
      page,
      '[data-tid="app-bar-wrapper"]',
      '[data-tid="app-bar"]',
      'nav[aria-label*="App bar" i]',
      'nav[aria-label*="Bilah aplikasi" i]',
      '#teams-app-bar',
    );
    if (!bar) return null;
    const badges = all(bar, '.fui-Badge', '[data-tid*="badge" i]', '.activity-badge', '[class*="badge" i]');
    const labelled = () => all(bar, 'button[aria-label]', '[role="tab"][aria-label]', 'a[aria-label]');
    return sumBadges(badges) || sum(labelled().map(labelNumber));
  },

  messenger(page) {
    const chats = first(
      page,
      '[role="navigation"][aria-label*="Chats" i]',
      '[role="navigation"][aria-label*="Chat" i]',
      'div[aria-label="Chats"]',
      'div[aria-label="Thread list"]',
    );
    const unread = ['[aria-label*="unread" i]', '[aria-label*="belum dibaca" i]', '[aria-label*="Mark as read" i]'];
    return chats && all(chats, '[role="row"]', '[role="listitem"]').filter((row) => first(row, ...unread)).length;
  },

  googlechat(page) {
    const navigation = first(page, '[role="navigation"]', '[aria-label*="Navigation" i]', '[aria-label*="Navigasi" i]');
    if (!navigation) return null;
    const labelled = all(navigation, '[aria-label*="unread" i]', '[aria-label*="belum dibaca" i]');
    const badges = () => all(navigation, '[role="status"]', '[class*="badge" i]', '[class*="count" i]');
    return sum(outermost(labelled).map(labelNumber)) || sumBadges(badges());
  },

  gmail(page) {
    const inbox = first(page, 'a[href$="#inbox"]', 'a[href*="#inbox"]');
    if (!inbox) return null;
    const row = inbox.closest('.TO, .aim, [role="link"], [data-tooltip]') ?? inbox.parentElement ?? inbox;
    return badgeNumber(first(row, '.bsU', '[class*="count" i]')) ?? labelNumber(inbox) ?? 0;
  },

  /** The first folder tab counts the chats of all folders that are not muted. */
  telegram(page) {
    const list = first(page, '#column-left .chatlist', '.chatlist-container .chatlist', '.chatlist');
    if (!list) return null;
    const allChats = first(page, '#folders-tabs .menu-horizontal-div-item', '.folders-tabs .menu-horizontal-div-item');
    const chats = readTelegramBadge(allChats?.querySelector('.badge'));
    if (chats !== null) return { count: chats, unit: 'chats' };
    const badges = all(list, '.chatlist-chat:not(.is-muted)', 'a.row[data-peer-id]:not(.is-muted)')
      .map((row) => first(row, '.dialog-subtitle-badge-unread', '.badge-unread', '.dialog-subtitle-badge.unread'))
      .filter((badge) => !badge?.matches('.is-muted, .badge-gray'));
    return { count: sum(badges.map(readTelegramBadge)), unit: 'messages' };
  },

  'telegram-a'(page) {
    const column = first(page, '#LeftColumn', '#LeftColumn-main');
    const list = column && first(column, '.chat-list', '.ChatList');
    if (!list) return null;
    const allChats = first(column, '.ChatFolders .TabList .Tab', '.TabList .Tab');
    const chats = readTelegramBadge(allChats?.querySelector('.badge'));
    if (chats !== null) return { count: chats, unit: 'chats' };
    const badges = all(list, '.ChatBadge:not(.muted, .pinned, .mention)');
    return { count: sum(badges.map(readTelegramBadge)), unit: 'messages' };
  },
};

/** Where the counts of a page change, if not in its head. */
export const DOM_OBSERVE_ROOTS: Readonly<Record<string, string>> = {
  telegram: '#column-left',
  'telegram-a': '#LeftColumn',
};

function countInTitle(title: string): number {
  const [, number] = title.slice(0, 512).match(/\((\d[\d.,]*)\+?\)/) ?? [];
  return number ? parseCount(number) : 0;
}

/** What the page shows, or its title when that says more. */
export function countDomUnreadWithUnit(counterId: string, page: Document): UnreadReading {
  const inTitle = countInTitle(page.title);
  const counter = Object.hasOwn(DOM_UNREAD_COUNTERS, counterId) ? DOM_UNREAD_COUNTERS[counterId] : undefined;
  const shown = counter?.(page) ?? null;
  const reading = typeof shown === 'number' ? { count: shown } : shown;
  return reading && reading.count >= inTitle ? { ...reading, count: clampUnread(reading.count) } : { count: inTitle };
}
