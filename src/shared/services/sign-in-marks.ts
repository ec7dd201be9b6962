// What tells in the page of a chat service whether somebody is signed in. Any match of a list counts.
export const SIGN_IN_MARKS = {
  whatsapp: {
    signedIn: [
      '#pane-side',
      '#side',
      '[data-testid="chat-list"]',
      'div[aria-label="Chat list"]',
      'div[aria-label="Daftar chat"]',
    ],
    signedOut: [
      'div[data-ref] canvas',
      'canvas[aria-label*="QR" i]',
      'canvas[aria-label*="scan" i]',
      '[data-testid="qrcode"]',
      '.landing-wrapper',
      '.landing-window',
    ],
  },
  /** Only what is visible counts: the page keeps its columns while signed out, and may keep its sign-in pages after. */
  telegram: {
    signedIn: ['#column-left .chatlist', '#chatlist-container', '.chatlist-container', '#main-columns'],
    signedOut: [
      '#auth-pages .tabs-tab.active',
      '.page-signQR',
      '.page-sign',
      '.page-authCode',
      '.page-password',
      '.page-signUp',
      '.page-signImport',
      '#auth-pages',
    ],
  },
} as const;
