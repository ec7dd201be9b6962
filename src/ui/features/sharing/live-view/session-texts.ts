// What the banners and the settings say about a session, running or past.
import type {
  LiveViewHistoryEntry,
  LiveViewSessionInfo,
  LiveViewViewer,
} from '../../../../shared/sharing/live-view-status';
import { normalizeLiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { LiveViewTranslator } from './live-view-translator';

/**
 * Builds the short texts about sessions from the raw facts the core sends. Most helpers turn one
 * fact into words or into nothing, and joinFacts strings together what is left, so a missing fact
 * leaves no gap or stray separator. Running and past sessions have different fields and so get a
 * function each for their stream.
 */
const CODEC_LABELS = { av1: 'AV1', vp9: 'VP9', vp8: 'VP8', h264: 'H.264' } as const;

export const joinFacts = (...facts: Array<string | null | undefined | false>) => facts.filter(Boolean).join(' · ');

export function viewerDeviceText({ uaFamily, os, country }: LiveViewViewer, { t, locale }: LiveViewTranslator): string {
  // Intl.DisplayNames throws a RangeError on a malformed code, so the pattern lets just two
  // capital letters through.
  const region = country && /^[A-Z]{2}$/.test(country) && new Intl.DisplayNames(locale, { type: 'region' }).of(country);
  return joinFacts(uaFamily?.trim(), os?.trim(), region) || t('viewer.unknown');
}

export function liveViewMemberText({ member }: LiveViewSessionInfo, { t }: LiveViewTranslator): string | undefined {
  if (!member) return undefined;
  const name = member.name?.trim();
  // A name of nothing but spaces is trimmed to an empty one and gets the fallback text.
  return name ? t('banner.memberNamed', { name }) : t('banner.memberFallback');
}

/** For the placeholders of the texts about a session. */
export const sessionNames = (session: LiveViewSessionInfo, translator: LiveViewTranslator) => ({
  service: session.serviceName,
  member: liveViewMemberText(session, translator),
  viewer: viewerDeviceText(session.viewer, translator),
});

export const formatSas = (code: string | null) =>
  code && /^\d{6}$/.test(code) ? `${code.slice(0, 3)} ${code.slice(3)}` : null;

/**
 * An end before the start gives 0. A date that cannot be read makes the difference NaN, which
 * passes through Math.max and is turned into 0 by the last step.
 */
export const elapsedBetween = (start: string, end: string | number) =>
  Math.max(0, new Date(end).getTime() - Date.parse(start)) || 0;

export function durationWords(ms: number, { t }: LiveViewTranslator): string {
  // Each step rounds the result of the one before: 59,600 ms become 60 s and so 1 minute, and
  // 5,400,000 ms become 90 minutes, written as 1 hour and 30 minutes.
  const s = Math.round(ms / 1_000);
  if (s < 60) return t('duration.seconds', { s });
  const m = Math.round(s / 60);
  return m < 60 ? t('duration.minutes', { m }) : t('duration.hours', { h: Math.floor(m / 60), m: m % 60 });
}

export const liveViewEndReasonText = (reason: string, { t }: LiveViewTranslator) =>
  t(`reasons.${normalizeLiveViewEndReason(reason)}`);

export function liveViewRouteKey({ pair, path }: Pick<LiveViewHistoryEntry, 'pair' | 'path'>) {
  // The pair says more than the path and wins when both are there. Any path besides the two named
  // ones gives null, so no text key is made up for it.
  if (pair) return `pair.${pair}` as const;
  return path === 'p2p' || path === 'relay' ? (`history.path.${path}` as const) : null;
}

export function formatBitrate(kbps: number, locale: string): string {
  // Compared before rounding, so 999.6 gives 1000 kbps, while 1,500 gives 1.5 with the decimal
  // sign of the locale.
  if (kbps < 1_000) return `${Math.round(kbps)} kbps`;
  return `${(kbps / 1_000).toLocaleString(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })} Mbps`;
}

/** Empty while nothing is known. */
export function streamText(session: LiveViewSessionInfo, { t }: LiveViewTranslator): string {
  const { capture, codec, hw } = session;
  const route = liveViewRouteKey(session);
  // An hw of null means it is not known whether the hardware encodes, so neither word appears;
  // false does give the one for software.
  return joinFacts(
    capture && `${capture.w}×${capture.h}`,
    capture && t('diag.fps', { fps: Math.round(capture.fps) }),
    codec && CODEC_LABELS[codec],
    codec && hw !== null && t(hw ? 'diag.gpu' : 'diag.software'),
    route && t(route),
  );
}

/**
 * The averages are tested by type and not by truth, so that a measured 0 is still written.
 */
export const pastStreamText = (
  { maxCapture, avgFps, avgKbps }: LiveViewHistoryEntry,
  { t, locale }: LiveViewTranslator,
) =>
  joinFacts(
    maxCapture && `${maxCapture.w}×${maxCapture.h}`,
    typeof avgFps === 'number' && t('diag.fps', { fps: Math.round(avgFps) }),
    typeof avgKbps === 'number' && formatBitrate(avgKbps, locale),
  );
