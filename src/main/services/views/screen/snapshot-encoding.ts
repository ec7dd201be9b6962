// How large and how good the pictures are that stand in for a hidden service view.

/** "plain" stands behind tooltips, menus and animated switches, "blur" behind dialogs. */
export type SnapshotMode = 'plain' | 'blur';
export type SnapshotEncoding = { maxWidth: number; quality: number };

const ENCODINGS: Readonly<Record<SnapshotMode | 'other', SnapshotEncoding>> = {
  plain: { maxWidth: 3_840, quality: 86 },
  blur: { maxWidth: 480, quality: 60 },
  other: { maxWidth: 1_280, quality: 80 },
};

export const snapshotEncoding = (mode: SnapshotMode | null): SnapshotEncoding => ENCODINGS[mode ?? 'other'];

/** `bitmapLooksEmpty` reads pictures of this width. */
export const SNAPSHOT_EMPTY_SAMPLE_WIDTH = 48;
/** How far the values of one colour may lie apart in a picture of nothing. */
const SNAPSHOT_EMPTY_RANGE_MAX = 6;

/** Whether the page has painted nothing yet. `pixels` holds four bytes for each pixel; the fourth does not count. */
export function bitmapLooksEmpty(pixels: Uint8Array, tolerance = SNAPSHOT_EMPTY_RANGE_MAX): boolean {
  const lowest = [255, 255, 255];
  const highest = [0, 0, 0];
  for (let start = 0; start + 4 <= pixels.length; start += 4) {
    for (let colour = 0; colour < 3; colour++) {
      const value = pixels[start + colour]!;
      if (value < lowest[colour]!) lowest[colour] = value;
      if (value > highest[colour]!) highest[colour] = value;
    }
  }
  return highest.every((high, colour) => high - lowest[colour]! <= tolerance);
}
