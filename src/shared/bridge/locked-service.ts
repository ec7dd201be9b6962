// What a service that is locked by itself does with requests about it. The page asks here, too, before it sends one.
import type { CallArguments } from './message-types';
import type { RequestOf } from './ui-messages';

/** The features' requests whose first argument is a service. */
type AboutService = {
  [Channel in RequestOf<'services'>]: CallArguments<Channel> extends readonly [string, ...unknown[]] ? Channel : never;
}[RequestOf<'services'>];

/**
 * "ignored": succeeds without effect, as what the page shows is nobody's business now. "refused": says that it must be
 * unlocked first. "answered": neither tells of the page nor changes what it may do, or its handler looks closer.
 */
export const WHILE_SERVICE_LOCKED = {
  'services:update': 'answered',
  'services:remove': 'refused',
  'services:clearData': 'refused',
  'services:reload': 'ignored',
  'services:goBack': 'ignored',
  'services:goForward': 'ignored',
  'services:goHome': 'ignored',
  'services:hibernate': 'ignored',
  'services:wake': 'answered',
  'services:prewarm': 'answered',
  'services:openDevTools': 'answered',
  'services:openCurrentExternal': 'ignored',
  'services:openHeldBackHere': 'ignored',
  'services:openHeldBackExternal': 'ignored',
  'services:dropHeldBack': 'ignored',
  'services:sessionInfo': 'answered',
} as const satisfies Record<AboutService, 'ignored' | 'refused' | 'answered'>;

export type ServiceRequest = keyof typeof WHILE_SERVICE_LOCKED;
type RequestThatIs<Outcome> = {
  [Channel in ServiceRequest]: (typeof WHILE_SERVICE_LOCKED)[Channel] extends Outcome ? Channel : never;
}[ServiceRequest];
export type IgnoredRequest = RequestThatIs<'ignored'>;
export type RefusedRequest = RequestThatIs<'refused'>;

export const isIgnoredRequest = (request: ServiceRequest): request is IgnoredRequest =>
  WHILE_SERVICE_LOCKED[request] === 'ignored';
export const isRefusedRequest = (request: ServiceRequest): request is RefusedRequest =>
  WHILE_SERVICE_LOCKED[request] === 'refused';
