// Names, id patterns and limits that the core, the page and the vendor's servers must agree on, with the text checks
// that the records between them are built from.
import { TAG_LETTERS, TURNING } from './invisible-characters';

export const APP_NAME = 'Halvana';

// The vendor's servers, which a release is built with. Development builds may point elsewhere; `.example` never
// resolves, so a build without a vendor stays offline instead of talking to a stranger.
declare const VENDOR_BUILD: { readonly hub: string; readonly api: string; readonly app: string; readonly site: string };
const vendor =
  typeof VENDOR_BUILD === 'undefined'
    ? {
        hub: 'https://hub.halvana.example',
        api: 'https://api.halvana.example',
        app: 'https://app.halvana.example',
        site: 'https://halvana.example',
      }
    : VENDOR_BUILD;
export const PRODUCTION_HUB_URL = vendor.hub;
export const PRODUCTION_API_URL = vendor.api;
export const PRODUCTION_APP_URL = vendor.app;
export const PRODUCTION_SITE_URL = vendor.site;
export const PRIVACY_POLICY_URLS = { id: 'https://halvana.example/privasi', en: 'https://halvana.example/privacy' };

/** What may be shown to the hub as a name: a service's id or its type. */
export const HUB_NAME_PATTERN = /^[A-Za-z0-9][A-Za-z0-9._:+-]{0,127}$/;

/** The id of one of the user's services. It also names folders on disk, so never build a path from anything else. */
export const INSTANCE_ID_PATTERN = /^[a-z0-9][a-z0-9-]{1,56}-[0-9a-f]{6}$/;

export const APP_VERSION_PATTERN = /^[0-9]{1,4}\.[0-9]{1,4}\.[0-9]{1,6}(?:-[0-9A-Za-z.-]{1,16})?$/;

export const UUID_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;
export const LOWER_UUID_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
export const UUID_V4_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

/** Limits of one command that the hub sends. */
export const LIMITS = {
  commandTimeoutMs: 90_000,
  /** Waking a sleeping service is included. */
  serviceReadyTimeoutMs: 45_000,
  eventPreviewChars: 1_024,
  eventChatChars: 256,
} as const;

// Control characters, line separators, and the invisible marks that can turn a name around or hide text in it.
const NOT_PRINTABLE = new RegExp(String.raw`[\p{Cc}\p{Zl}\p{Zp}${TURNING}${TAG_LETTERS}]`, 'u');
const ALL_NOT_PRINTABLE = new RegExp(NOT_PRINTABLE, 'gu');
const EDGE_SPACE = /^\p{White_Space}|\p{White_Space}$/u;
const DECIMAL_DIGITS = /\p{Nd}/gu;

export const isPrintableText = (text: string) => !NOT_PRINTABLE.test(text);
/** On one line, with single spaces in the place of what cannot be printed. */
export const toPrintableLine = (text: string) => text.replace(ALL_NOT_PRINTABLE, ' ').replace(/\s+/gu, ' ').trim();
export const hasEdgeSpace = (text: string) => EDGE_SPACE.test(text);

/** Digits of any script count. */
export const countDecimalDigits = (text: string) => text.match(DECIMAL_DIGITS)?.length ?? 0;

/** The number of whole characters; `length` would count an emoji twice. */
export function codePointLength(text: string): number {
  let length = 0;
  for (const _ of text) length++;
  return length;
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
