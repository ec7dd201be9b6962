// Reads and tidies the viewer's offer before the browser gets it.
import { familyOf } from './codec-variants';

export type OfferVideoSection = { mid: string | null; codecs: RTCRtpCodec[] };
type Section = { media: string; isRtp: boolean; payloads: string[]; lines: string[] };

const MAX_LINES = 4_000;
const MAX_PAYLOADS = 64;
const RTPMAP = /^a=rtpmap:(\d{1,3}) ([\w.-]{1,32})\/(\d{1,6})(?:\/\d{1,2})?\s*$/;
const FMTP = /^a=fmtp:(\d{1,3}) (.*)$/;
const BITRATE_HINT = /^\s*x-google-(?:start|min|max)-bitrate\s*=/i;

/** The first one holds what stands before all media. */
function splitSections(sdp: string, maxLines?: number): Section[] {
  const sections: Section[] = [{ media: '', isRtp: false, payloads: [], lines: [] }];
  for (const line of sdp.split(/\r?\n/, maxLines)) {
    if (line.startsWith('m=')) {
      const [media = '', , protocol = '', ...payloads] = line.slice(2).trim().split(/\s+/);
      sections.push({ media, isRtp: /rtp/i.test(protocol), payloads, lines: [] });
    }
    sections.at(-1)!.lines.push(line);
  }
  return sections;
}

const editSections = (sdp: string, edit: (section: Section) => string[]) =>
  splitSections(sdp).flatMap(edit).join('\r\n');

export const dropUnlistedPayloadLines = (sdp: string) =>
  editSections(sdp, ({ isRtp, payloads, lines }) =>
    lines.filter((line) => {
      const payload = /^a=(?:rtpmap|fmtp|rtcp-fb):(\d{1,3})(?:\s|$)/.exec(line)?.[1];
      return !isRtp || payload === undefined || payloads.includes(payload);
    }),
  );

/** This PC decides how fast it sends: the viewer's hints go, and each codec gets the start bitrate if there is one. */
export const editOfferBitrates = (sdp: string, startKbps: number | null) =>
  editSections(sdp, ({ media, isRtp, payloads, lines }) => {
    if (media !== 'video' || !isRtp) return lines;
    const codecPayloadOf = (line: string) => {
      const [, payload = '', name] = RTPMAP.exec(line) ?? [];
      return payloads.includes(payload) && familyOf({ mimeType: `video/${name}` }) ? payload : null;
    };
    const hinted = new Set(startKbps ? lines.flatMap((line) => codecPayloadOf(line) ?? []) : []);
    const described = new Set(lines.map((line) => FMTP.exec(line)?.[1]));
    const hint = `x-google-start-bitrate=${Math.round(startKbps ?? 0)}`;

    return lines.flatMap((line) => {
      const named = codecPayloadOf(line);
      if (named !== null && hinted.has(named) && !described.has(named)) return [line, `a=fmtp:${named} ${hint}`];
      const [, payload, parameters] = FMTP.exec(line) ?? [];
      if (payload === undefined || parameters === undefined) return [line];
      const parts = parameters.split(';').filter((part) => part.trim() !== '' && !BITRATE_HINT.test(part));
      if (hinted.has(payload)) parts.push(hint);
      return parts.length > 0 ? [`a=fmtp:${payload} ${parts.join(';')}`] : [];
    });
  });

export function parseOfferVideoSection(sdp: string): OfferVideoSection | null {
  const section = splitSections(sdp, MAX_LINES).find(({ media }) => media === 'video');
  if (!section) return null;
  const { lines } = section;
  const matches = (pattern: RegExp) => lines.map((line) => pattern.exec(line)).filter((match) => match !== null);
  const [names, formats] = [matches(RTPMAP), matches(FMTP).filter((match) => match[2]!.length <= 512)];
  const payloads = section.payloads.filter((payload) => /^\d{1,3}$/.test(payload) && Number(payload) <= 127);
  const codecs = [...new Set(payloads.slice(0, MAX_PAYLOADS))].flatMap((payload) => {
    const [named, format] = [names, formats].map((found) => found.find((match) => match[1] === payload));
    return named ? [{ mimeType: `video/${named[2]}`, clockRate: Number(named[3]), sdpFmtpLine: format?.[2] }] : [];
  });
  const mid =
    lines
      .findLast((line) => line.startsWith('a=mid:'))
      ?.slice('a=mid:'.length)
      .trim() ?? '';
  return { mid: /^[\w.-]{1,16}$/.test(mid) ? mid : null, codecs };
}
