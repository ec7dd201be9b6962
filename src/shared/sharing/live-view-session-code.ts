// The six digits that this PC and the viewer both show. They differ when somebody sits between the two.

export const LIVE_VIEW_SAS_DOMAIN = 'hv-liveview-sas-v1';
export const SDP_SHA256_FINGERPRINT_PATTERN = /^[0-9A-F]{2}(?::[0-9A-F]{2}){31}$/;

export function normalizeSdpFingerprint(value: unknown): string | null {
  const fingerprint = typeof value === 'string' ? value.trim().toUpperCase() : '';
  return SDP_SHA256_FINGERPRINT_PATTERN.test(fingerprint) ? fingerprint : null;
}

/** The one SHA-256 fingerprint of a description. With two, nobody knows which one the connection uses. */
export function extractSdpFingerprint(sdp: unknown): string | null {
  if (typeof sdp !== 'string') return null;
  const found = new Set<string | null>();
  for (const line of sdp.split(/\r?\n/)) {
    const [, algorithm, value] = /^a=fingerprint:(\S+)\s+(.*)$/s.exec(line) ?? [];
    if (algorithm?.toLowerCase() === 'sha-256') found.add(normalizeSdpFingerprint(value));
  }
  return found.size === 1 ? [...found][0]! : null;
}

// Node and the pages both have these; the shared code knows the types of neither.
type Platform = {
  crypto: { subtle: { digest(algorithm: string, data: Uint8Array): Promise<ArrayBuffer> } };
};

export async function computeSas(fpDesktop: unknown, fpViewer: unknown): Promise<string | null> {
  const [desktop, viewer] = [fpDesktop, fpViewer].map(normalizeSdpFingerprint);
  if (!desktop || !viewer) return null;
  const ascii = Uint8Array.from(`${LIVE_VIEW_SAS_DOMAIN}\n${desktop}\n${viewer}`, (letter) => letter.charCodeAt(0));
  const digest = await (globalThis as unknown as Platform).crypto.subtle.digest('SHA-256', ascii);
  return String(new DataView(digest).getUint32(0) % 1_000_000).padStart(6, '0');
}
