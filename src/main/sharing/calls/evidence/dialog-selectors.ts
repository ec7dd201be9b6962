// How the dialog of an incoming call looks in the services that draw one.
import type { CallDialogSelectors } from '../../../../shared/sharing/call-dialog';

/**
 * Describes the incoming-call dialogs of two service families as plain data, and hands out the
 * fitting description by service type. The probe writes it as JSON into the script that runs in
 * the page, so it may hold only what JSON can carry: strings and lists, no regular expressions or
 * functions. Labels are matched in English and Indonesian, mostly with the "i" flag, which makes
 * the attribute's value match in any case.
 */
export const WA_CALL_SELECTORS: CallDialogSelectors = {
  version: '2026-10-25',
  container: [
    '[data-testid="incoming-call"]',
    '[data-testid="incoming-call-popup"]',
    '[data-testid="incoming-call-banner"]',
    '[data-testid*="incoming-call" i]',
    '[role="dialog"][aria-label*="incoming voice call" i]',
    '[role="dialog"][aria-label*="incoming video call" i]',
    '[role="dialog"][aria-label*="panggilan suara masuk" i]',
    '[role="dialog"][aria-label*="panggilan video masuk" i]',
    '[role="alertdialog"][aria-label*="incoming" i]',
    '[role="alertdialog"][aria-label*="masuk" i]',
  ],
  accept: [
    '[data-testid="incoming-call-accept"]',
    '[data-testid*="call-accept" i]',
    '[data-icon="call-accept"]',
    '[data-icon*="accept-call" i]',
    '[data-icon*="call-accept" i]',
    'button[aria-label="Accept" i]',
    'button[aria-label="Answer" i]',
    'button[aria-label="Terima" i]',
    'button[aria-label="Jawab" i]',
    '[role="button"][aria-label="Accept" i]',
    '[role="button"][aria-label="Terima" i]',
  ],
  decline: [
    '[data-testid="incoming-call-decline"]',
    '[data-testid*="call-decline" i]',
    '[data-icon="call-decline"]',
    '[data-icon*="decline" i]',
    'button[aria-label="Decline" i]',
    'button[aria-label="Tolak" i]',
    '[role="button"][aria-label="Decline" i]',
    '[role="button"][aria-label="Tolak" i]',
  ],
  video: ['[data-icon*="video" i]', '[data-testid*="video" i]'],
  videoWords: ['video'],
  voiceWords: ['voice', 'suara', 'audio'],
  caller: [
    '[data-testid="incoming-call-caller"]',
    '[data-testid*="caller-name" i]',
    '[data-testid*="contact-name" i]',
    'span[dir="auto"][title]',
    '[title]:not(button):not([role="button"])',
    'span[dir="auto"]',
  ],
};

/**
 * Mixes the markup of differently built pages, such as .PhoneCall and .call-popup, since both
 * Telegram types share this one table. Class selectors carry no "i" flag, so their spelling must
 * be exact.
 */
export const TG_CALL_SELECTORS: CallDialogSelectors = {
  version: '2026-10-25',
  container: [
    '[data-testid*="incoming-call" i]',
    '.PhoneCall.incoming',
    '.phone-call.incoming',
    '.call-popup.is-incoming',
    '.popup-call.is-incoming',
    '[role="dialog"][aria-label*="incoming call" i]',
    '[role="dialog"][aria-label*="panggilan masuk" i]',
  ],
  accept: [
    '.PhoneCall .accept',
    '.call-popup .call-button-accept',
    'button[aria-label="Accept" i]',
    'button[aria-label="Answer" i]',
    'button[aria-label="Terima" i]',
    'button[aria-label="Jawab" i]',
  ],
  decline: [
    '.PhoneCall .decline',
    '.call-popup .call-button-decline',
    'button[aria-label="Decline" i]',
    'button[aria-label="Tolak" i]',
  ],
  video: ['.icon-videocamera', '[class*="video" i]'],
  videoWords: ['video'],
  voiceWords: ['voice', 'suara', 'audio'],
  caller: ['[data-testid*="caller" i]', '.PhoneCall .title', '.call-popup .call-title', '.peer-title', 'h3'],
};

/**
 * A type that is missing here gets null from the lookup below. When adding one of another family,
 * add its brands to BRANDS_IN_DIALOGS too, or a dialog that shows the brand could have it taken
 * for the caller.
 */
const SELECTORS = new Map([
  ['whatsapp', WA_CALL_SELECTORS],
  ['whatsapp-business', WA_CALL_SELECTORS],
  ['telegram', TG_CALL_SELECTORS],
  ['telegram-a', TG_CALL_SELECTORS],
]);

/** Null for a service whose page is never searched. */
export const domSelectorsFor = (serviceType: string) => SELECTORS.get(serviceType) ?? null;
