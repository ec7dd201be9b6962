import assert from 'node:assert/strict';
import { test } from 'vitest';
import { classicCodecPlan, v2CodecPlan } from './codec-plan';
import { rankSendVariants } from './codec-ranking';
import { CODEC_VARIANTS, codecKindOf, codecVariantOf, h264ProfileClass } from './codec-variants';
import { dropUnlistedPayloadLines, editOfferBitrates, parseOfferVideoSection } from './viewer-offer';

const codec = (name: string, sdpFmtpLine?: string) => ({ mimeType: `video/${name}`, clockRate: 90_000, sdpFmtpLine });
const h264 = (id: string) => codec('H264', `packetization-mode=1;profile-level-id=${id}`);
const CAPABILITIES = [codec('VP8'), codec('rtx'), h264('42e01f'), h264('640c32'), codec('AV1', 'profile=0')];
const names = ({ prefs }: { prefs: RTCRtpCodec[] }) =>
  prefs.map((known) => codecVariantOf(known) ?? codecKindOf(known));

test('reads the class of an H.264 profile', () => {
  const ids = ['42E01F', '4d801f', '42001f', '4d401f', '640032', '640c1f', 'f4001f', '42e01'];
  assert.deepEqual(ids.map(h264ProfileClass), ['cb', 'cb', 'baseline', 'main', 'high', 'chigh', null, null]);
});

test("an offer loses the viewer's bitrates and the lines of unlisted payloads", () => {
  const lines: Array<[given: string, ...wanted: string[]]> = [
    ['m=video 9 UDP/TLS/RTP/SAVPF 102 96 97', 'm=video 9 UDP/TLS/RTP/SAVPF 102 96 97'],
    ['a=rtpmap:96 VP8/90000', 'a=rtpmap:96 VP8/90000'],
    ['a=fmtp:96 x-google-min-bitrate=100; X-Google-Max-Bitrate=9000', 'a=fmtp:96 x-google-start-bitrate=2500'],
    ['a=rtpmap:97 rtx/90000', 'a=rtpmap:97 rtx/90000'],
    ['a=fmtp:97 apt=96;x-google-start-bitrate=1', 'a=fmtp:97 apt=96'],
    ['a=rtpmap:102 AV1/90000', 'a=rtpmap:102 AV1/90000', 'a=fmtp:102 x-google-start-bitrate=2500'],
    ['a=rtcp-fb:100 nack'],
    ['m=application 9 UDP/DTLS/SCTP webrtc-datachannel', 'm=application 9 UDP/DTLS/SCTP webrtc-datachannel'],
    ['a=fmtp:5 x-google-max-bitrate=1', 'a=fmtp:5 x-google-max-bitrate=1'],
  ];
  const offer = dropUnlistedPayloadLines(lines.map(([given]) => given).join('\r\n'));
  assert.deepEqual(
    editOfferBitrates(offer, 2_500).split('\r\n'),
    lines.flatMap(([, ...wanted]) => wanted),
  );
  assert.ok(!editOfferBitrates(offer, null).includes('a=fmtp:96'));
  assert.deepEqual(parseOfferVideoSection(offer)?.codecs.map(codecKindOf), ['av1', 'vp8', 'rtx']);
});

test("the classic plan keeps the viewer's order, the 2.0 plan puts the chosen codec first", () => {
  const offered = [h264('640c1f'), codec('AV1'), h264('42e01f'), codec('VP9')];
  assert.deepEqual(names(classicCodecPlan(offered, CAPABILITIES)), ['av1', 'h264-cb', 'rtx']);
  assert.deepEqual(names(v2CodecPlan(offered, CAPABILITIES, null)), ['av1', 'h264-cb', 'h264-high', 'rtx']);
  assert.deepEqual(names(v2CodecPlan(offered, CAPABILITIES, ['h264-cb'])), ['h264-cb', 'h264-high', 'av1', 'rtx']);

  const onlyHigh = classicCodecPlan([h264('640c1f')], CAPABILITIES);
  assert.deepEqual([onlyHigh.fallback, names(onlyHigh)], [true, ['vp8', 'rtx']]);
  assert.equal(v2CodecPlan([h264('640c1f')], CAPABILITIES, null).fallback, false);
});

test('ranks by the graphics card, the size and what the viewer decodes', () => {
  const rank = (w: number, h: number, decode: Array<{ codec: 'h264'; hw: false }> = []) =>
    rankSendVariants({
      candidates: CODEC_VARIANTS,
      hw: { 'h264-cb': true, vp9: true },
      gpu: 'on',
      decode,
      target: { w, h, fps: 30 },
    }).rank.join(' ');
  assert.equal(rank(1920, 1080), 'h264-cb vp9 av1 vp8 h264-main h264-high');
  assert.equal(rank(3840, 2160), 'h264-cb vp9 vp8 h264-main h264-high av1');
  assert.equal(rank(1920, 1080, [{ codec: 'h264', hw: false }]), 'vp9 av1 vp8 h264-cb h264-main h264-high');
  assert.equal(rank(1280, 720, [{ codec: 'h264', hw: false }]), rank(1920, 1080));
});
