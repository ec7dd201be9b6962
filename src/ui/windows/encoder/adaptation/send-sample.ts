// What the video sender has done since the last look at the statistics.
import { codecVariantOf, familyOf, profileOf } from '../codecs/codec-variants';
import { readConnectionPath } from './connection-path';
import { bounded, numberOf, oneOf, recordsOf, type StatsRecord, type StatsReport } from './stats-records';

/** Kept from one look to the next. */
export type Counters = { at: number; video: StatsRecord } | null;
export type SendSample = ReturnType<typeof readSendSample>;

const MAX_SIDE = 16_384;
/**
 * A record that names no kind at all is taken for video.
 */
const isVideo = (record: StatsRecord) => (record['kind'] ?? record['mediaType'] ?? 'video') === 'video';
const count = (record: StatsRecord | undefined, key: string) => numberOf(record?.[key]) ?? 0;
const frameRate = (value: unknown) => bounded(value, 240, { decimals: 1 });
/**
 * No frames gives null instead of a division by zero. Half a second over 50 frames gives 10 ms.
 */
const msAFrame = (seconds: number | null, frames: number | null) =>
  seconds !== null && frames ? bounded(seconds / frames, 10_000, { decimals: 2, times: 1_000 }) : null;

/**
 * The caller must pass the returned counters back as before at the next look, since durations,
 * bitrate and encoding time are differences between two looks. Without them those differences are
 * null.
 */
export function readSendSample(report: StatsReport, before: Counters, now: number) {
  // Of several outgoing videos, the one that has sent the most bytes is read.
  const [outgoing] = recordsOf(report, 'outbound-rtp')
    .filter(isVideo)
    .sort((a, b) => count(b, 'bytesSent') - count(a, 'bytesSent'));
  const video = outgoing ?? {};
  const elapsedMs = now - (before?.at ?? now);
  /** Null at the first look, and for a new sender, whose counters begin again. */
  const growth = (read: (record: StatsRecord) => unknown) => {
    const [earlier, later] = [before?.video ?? {}, video].map((record) => numberOf(read(record)));
    // A counter that went down belongs to a new sender, so it gives null and not a negative
    // growth.
    return earlier != null && later != null && later >= earlier && elapsedMs > 0 ? later - earlier : null;
  };
  // The report counts these durations in seconds. The growth is turned into milliseconds and held
  // to the elapsed time, and a missing duration stays null, so it is not mistaken for no
  // limitation.
  const limitedMs = (cause: string) =>
    bounded(
      growth((record) => (record['qualityLimitationDurations'] as StatsRecord | undefined)?.[cause]),
      elapsedMs,
      { times: 1_000 },
    );

  const codec = report.get(video['codecId']) ?? {};
  // When the link to the source leads nowhere, the first video source stands in, but only if
  // something is being sent.
  const source = report.get(video['mediaSourceId']) ?? (outgoing && recordsOf(report, 'media-source').find(isVideo));
  const feedbacks = outgoing ? recordsOf(report, 'remote-inbound-rtp') : [];
  // Feedback that names this very stream is preferred, and the first video feedback is the
  // substitute.
  const feedback = feedbacks.find(({ localId }) => localId === video['id']) ?? feedbacks.find(isVideo);
  const frames = growth(({ framesEncoded }) => framesEncoded);
  // Only printable ASCII is kept. The second trim is needed because the cut at 64 characters can
  // leave a space at the end.
  const impl = String(video['encoderImplementation'] ?? '')
    .replace(/[^ -~]/g, '')
    .trim()
    .slice(0, 64)
    .trim();
  // Bytes times 8 over milliseconds is kbit/s, so 250000 bytes in 1000 ms make 2000. At the first
  // look this is 0 / 0, and bounded turns the NaN into null and so into 0.
  const kbps = bounded(((growth(({ bytesSent }) => bytesSent) ?? 0) * 8) / elapsedMs, 1_000_000) ?? 0;
  // This stands in for a missing framesPerSecond in fps only; fpsSent stays null, so that a reader
  // can tell a reported rate from a counted one.
  const countedFps = ((growth(({ framesSent }) => framesSent) ?? 0) * 1_000) / elapsedMs;

  return {
    ...readConnectionPath(report),
    counters: (outgoing ? { at: now, video } : null) satisfies Counters,
    fps: frameRate(video['framesPerSecond'] ?? countedFps) ?? 0,
    fpsSent: frameRate(video['framesPerSecond']),
    kbps,
    sentKbps: before && outgoing ? kbps : null,
    codec: familyOf(codec),
    variant: codecVariantOf(codec),
    profile: profileOf(codec),
    limitation: oneOf(['cpu', 'bandwidth', 'other'], video['qualityLimitationReason']) ?? ('none' as const),
    frameWidth: bounded(video['frameWidth'], MAX_SIDE),
    frameHeight: bounded(video['frameHeight'], MAX_SIDE),
    fpsSrc: frameRate(source?.['framesPerSecond']),
    srcW: bounded(source?.['width'], MAX_SIDE),
    srcH: bounded(source?.['height'], MAX_SIDE),
    impl: impl || null,
    hw: oneOf([true, false], video['powerEfficientEncoder']),
    frames: frames ?? 0,
    encodeMs: msAFrame(
      growth(({ totalEncodeTime }) => totalEncodeTime),
      frames,
    ),
    encodeMsTotal: msAFrame(numberOf(video['totalEncodeTime']), count(video, 'framesEncoded')),
    cpuMs: limitedMs('cpu'),
    bwMs: limitedMs('bandwidth'),
    lossPct: bounded(feedback?.['fractionLost'], 100, { decimals: 1, times: 100 }),
    nack: count(video, 'nackCount'),
    pli: count(video, 'pliCount'),
  };
}
