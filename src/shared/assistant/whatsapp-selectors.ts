// Where things are in WhatsApp Web. A list holds candidates, the preferred one first; older ones stay, so that one
// table serves several versions of the page. Every change needs a new `version`: the hub's kill rules name it.
import { SIGN_IN_MARKS } from '../services/sign-in-marks';
import { SELECTOR_VERSIONS } from './selector-versions';

export type WhatsAppSelectors = typeof WA_SELECTORS;

export const WA_SELECTORS = Object.freeze({
  version: SELECTOR_VERSIONS.whatsapp,
  qr: SIGN_IN_MARKS.whatsapp.signedOut,
  app: SIGN_IN_MARKS.whatsapp.signedIn,

  main: ['#main', '[data-testid="conversation-panel-wrapper"]'],
  /** The test id comes first: the real title has no title attribute, while the subtitle has one. */
  chatTitle: [
    '#main header [data-testid="conversation-info-header-chat-title"]',
    '#main header span[dir="auto"][title]',
    '#main header span[dir="auto"]',
    '#main header [title]',
  ],
  composer: [
    '#main footer div[contenteditable="true"][data-tab="10"]',
    '#main footer div[contenteditable="true"][role="textbox"]',
    '#main footer div[contenteditable="true"][data-lexical-editor="true"]',
    '#main footer [contenteditable="true"]',
  ],
  /** A blocked contact has a footer, but no composer. */
  footer: ['#main footer'],
  sendButton: [
    '#main footer button[aria-label="Send"]',
    '#main footer button[aria-label="Kirim"]',
    '#main footer [data-icon="send"]',
    '#main footer [data-icon="wds-ic-send-filled"]',
    '#main footer [data-testid="send"]',
    '#main footer button[data-tab="11"]',
  ],

  /** The message that the editor's text will answer. */
  answered: [
    '#main footer .quoted-mention',
    '#main footer [data-testid="quoted-message"]',
    '#main footer [data-testid="quoted-message-close"]',
    '#main footer [aria-label="Quoted message"]',
  ],

  /** Tips have the dialog role too, but never block a chat. */
  dialog: [
    '[data-animate-modal-popup="true"]',
    'div[role="dialog"][aria-modal="true"]',
    'div[role="dialog"]:not([data-testid*="tooltip"]):not([data-testid*="nux"])',
    '[data-testid="popup-contents"]',
  ],
  invalidNumberText: [
    'invalid',
    'tidak valid',
    'no es válido',
    'inválido',
    'não é válido',
    'non valido',
    'ungültig',
    'không hợp lệ',
  ],
  conflictText: ['use here', 'gunakan di sini', 'another window', 'jendela lain', 'open in another'],
  busyText: [
    'starting chat',
    'memulai chat',
    'memulai obrolan',
    'loading',
    'memuat',
    'connecting',
    'menghubungkan',
    'iniciando',
  ],
  loading: ['[data-testid="startup-progress"]', 'progress', '[role="progressbar"]', '[data-icon="lock-small"]'],

  message: ['#main .message-in, #main .message-out', '#main [data-testid="msg-container"]'],
  /** These two are class names, which only older pages have. */
  messageIn: 'message-in',
  messageOut: 'message-out',
  tailOut: ['[data-testid="tail-out"]', '[data-icon="tail-out"]'],
  tailIn: ['[data-testid="tail-in"]', '[data-icon="tail-in"]'],
  messageAuthor: '[data-testid="author"]',
  messageMeta: '[data-testid="msg-meta"]',
  messageRow: '[data-id]',
  /** As wide as the history, so it tells on which side a bubble stands. */
  messageListRow: '[role="row"]',
  messageText: [
    '.copyable-text .selectable-text',
    'span.selectable-text',
    '[data-testid="selectable-text"]',
    '[data-testid="balloon-text"]',
    '.copyable-text',
  ],
  quotedMessage: '[data-testid="quoted-message"]',
  prePlainText: '[data-pre-plain-text]',
  statusIcon: '[data-icon], svg title',
  messageMetaTime: ['[data-testid="msg-meta"] span', '.copyable-text + div span[dir="auto"]'],
  messageSkip: ['[data-testid="msg-meta"]', '[data-icon]', 'button'],
  messageScroller: [
    '#main [data-testid="conversation-panel-messages"]',
    '#main .copyable-area > div[tabindex]',
    '#main [role="application"]',
  ],

  chatRow: [
    '#pane-side [role="listitem"]',
    '#pane-side [role="row"]',
    '#pane-side [data-testid="cell-frame-container"]',
  ],
  /** The test id comes first: a community's name stands before its group's, and both have a title attribute. */
  chatRowTitle: ['[data-testid="cell-frame-title"] span[title]', 'span[dir="auto"][title]', 'span[title]'],
  chatRowLabel: '[data-testid="cell-frame-label"]',
  chatRowBadge: [
    'span[aria-label*="unread" i]',
    'span[aria-label*="belum dibaca" i]',
    'span[aria-label*="no leído" i]',
    '[data-testid="icon-unread-count"]',
  ],
  chatRowPreview: ['[data-testid="last-msg-status"] span[title]', 'span[dir="ltr"][title]', 'span[title]'],
  chatRowTime: ['[data-testid="cell-frame-primary-detail"]', '._ak8i', 'div[role="gridcell"] > div:last-child > div'],

  search: [
    '#side div[contenteditable="true"][data-tab="3"]',
    '#side [contenteditable="true"][role="textbox"]',
    '#side input[type="text"]',
    '#side input[role="textbox"]',
  ],
  searchClear: [
    '#side button[aria-label*="Cancel" i]',
    '#side button[aria-label*="Batal" i]',
    '#side [data-icon="x-alt"]',
  ],

  chatInfoButton: [
    '#main header [data-testid="conversation-info-header"]',
    '#main header [role="button"][data-tab="6"]',
    '#main header [role="button"]',
  ],
  infoDrawer: [
    '[data-testid="contact-info-drawer"]',
    '[data-testid="chat-info-drawer"]',
    '[data-testid="drawer-right"]',
  ],
  infoDrawerGroup: [
    '[data-testid="group-info-drawer"]',
    '[data-testid="section-participants"]',
    '[data-testid="group-info-drawer-subject-input"]',
  ],
  infoDrawerPhone: [
    '[data-testid="contact-info-phone"]',
    '[data-testid="contact-info-subtitle"] span[dir="auto"]',
    'section:first-of-type span.selectable-text',
  ],
  infoDrawerClose: [
    '[data-testid="btn-closer-drawer"]',
    '[aria-label="Close"]',
    '[aria-label="Tutup"]',
    '[data-icon="x"]',
  ],

  /** Never a message or a row: a contact must not be able to pause sending by writing the sentence. */
  restrictionArea: [
    '[data-animate-modal-popup="true"]',
    'div[role="dialog"][aria-modal="true"]',
    '[role="alert"]',
    '[data-testid*="banner"]',
    '.landing-wrapper',
    '.landing-window',
  ],

  /** The first candidate alone tells whether the list is shown. */
  chatListRoot: ['#pane-side', '#side'],
  chatRowMuted: [
    '[data-icon="muted"]',
    '[data-testid="muted"]',
    '[data-icon*="muted" i]',
    'span[aria-label*="muted" i]',
    'span[aria-label*="dibisukan" i]',
  ],
  chatRowStatusArea: ['[data-testid="last-msg-status"]'],
  chatRowStatusIcon: ['[data-icon^="status-"]', '[data-testid^="status-"]', '[data-icon^="msg-"]'],
  historyLoading: ['#main [data-testid="msg-loading"]', '#main [role="progressbar"]', '#main [data-icon="spinner"]'],

  /** Only strong phrases: a notice that one cannot write to one group is none of them. */
  restrictionText: [
    'akun anda dibatasi',
    'akun ini dibatasi',
    'akun anda telah dibatasi',
    'dibatasi sementara',
    'diblokir sementara',
    'akun anda diblokir',
    'nomor telepon anda diblokir',
    'tidak diizinkan menggunakan whatsapp',
    'tidak lagi diizinkan menggunakan whatsapp',
    'your account is restricted',
    'account has been restricted',
    'account is temporarily restricted',
    'temporarily banned',
    'is banned from using whatsapp',
    'your phone number is banned',
    'not allowed to use whatsapp',
    'no longer allowed to use whatsapp',
  ],
} as const);
