// What the application knows about each kind of web service it can host.
import type { COMMAND_TYPES } from '../assistant/command-types';
import type { OPEN_LINKS_MODES, PAGE_VISIBILITY_MODES } from './service-options';

/** In the order in which the catalog lists them. */
export const CATEGORY_ORDER = ['messaging', 'social', 'business', 'commerce', 'email', 'work', 'ai', 'other'] as const;
export type ServiceCategory = (typeof CATEGORY_ORDER)[number];

export type UnreadUnit = 'chats' | 'messages';
export type TitleUnreadStrategy = {
  readonly kind: 'title';
  readonly pattern: string;
  /** Only i, m, s and u count. */
  readonly flags?: string;
  readonly unit?: UnreadUnit;
};
/** How the unread count of a service is read. */
export type UnreadStrategy =
  | TitleUnreadStrategy
  /** A page reader of that name counts in the page; a zero counts once it has held for `zeroStableMs`. */
  | { readonly kind: 'dom'; readonly id: string; readonly zeroStableMs?: number }
  | { readonly kind: 'none' };

export type CatalogPermission =
  'media' | 'display-capture' | 'fullscreen' | 'clipboard-sanitized-write' | 'mediaKeySystem';

/** The copy of a catalog entry that the UI gets: no hosts, reading strategies or permissions. */
export type PublicCatalogEntry = {
  readonly id: string;
  readonly name: string;
  /** The start address; empty when the user must give one. */
  readonly url: string;
  readonly category: ServiceCategory;
  /** An SVG document. A fill of "currentColor" stands for a brand colour too dark or too light to show everywhere. */
  readonly icon: string;
  /** "#" and six lower-case hexadecimal digits. */
  readonly color: string;
  readonly description: { readonly id: string; readonly en: string };
  /** The commands of the hub that the service can serve at most. */
  readonly capabilities: readonly (typeof COMMAND_TYPES)[number][];
  readonly allowCustomUrl: boolean;
  readonly keywords: readonly string[];
  /** A tool for managing advertisements, which blocking would break. */
  readonly adTool?: true;
  /** "chat" stays open for incoming messages, "ondemand" is opened when needed. */
  readonly lifecycle: 'chat' | 'ondemand';
  /** For narrow places. */
  readonly shortName?: string;
  readonly defaultOpenLinks?: (typeof OPEN_LINKS_MODES)[number];
  readonly defaultPageVisibility?: (typeof PAGE_VISIBILITY_MODES)[number];
};

/** One finished entry of the catalog. Its `id` is the `type` of every service made from it. */
export type ServiceDefinition = PublicCatalogEntry & {
  /** Exact hosts, or "*." and a domain for the domain with every host below it. */
  readonly allowedHosts: readonly string[];
  readonly userAgent: 'chrome' | 'firefox';
  readonly unread: UnreadStrategy;
  /** The name of the page's sign-in detector. */
  readonly loginDetector: string | null;
  readonly permissions: readonly CatalogPermission[];
};
