// Scales a bitmap. Each new pixel is a weighted mean of all old pixels that it covers, so small pictures stay smooth.
export type Pixels = { width: number; height: number; pixels: Uint8Array }; // 4 bytes a pixel, alpha last, not premultiplied

type Taps = { first: number; weights: Float32Array };

/** For each new position along one axis: which old ones count, and how much. */
function computeTaps(from: number, to: number): Taps[] {
  const ratio = from / to;
  const reach = Math.max(1, ratio); // enlarging mixes the two nearest, shrinking all that fall into the new pixel
  return Array.from({ length: to }, (_, position) => {
    const centre = (position + 0.5) * ratio;
    const first = Math.max(0, Math.floor(centre - reach));
    const last = Math.min(from - 1, Math.ceil(centre + reach));
    const weights = new Float32Array(last - first + 1);
    let sum = 0;
    for (let index = 0; index < weights.length; index++) {
      const distance = Math.abs(first + index + 0.5 - centre) / reach;
      sum += weights[index] = Math.max(0, 1 - distance);
    }
    return { first, weights: weights.map((weight) => weight / sum) };
  });
}

export function resample({ width, height, pixels }: Pixels, newWidth: number, newHeight: number): Pixels {
  // Colours are mixed in proportion to their alpha: a transparent pixel has no say in its neighbours' colour.
  const rows = new Float32Array(newWidth * height * 4);
  const across = computeTaps(width, newWidth);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < newWidth; x++) {
      const { first, weights } = across[x]!;
      let [a, b, c, alpha] = [0, 0, 0, 0];
      for (let index = 0, at = (y * width + first) * 4; index < weights.length; index++, at += 4) {
        const share = weights[index]! * pixels[at + 3]!;
        a += share * pixels[at]!;
        b += share * pixels[at + 1]!;
        c += share * pixels[at + 2]!;
        alpha += share;
      }
      rows.set([a, b, c, alpha], (y * newWidth + x) * 4);
    }
  }

  const scaled = new Uint8Array(newWidth * newHeight * 4);
  const down = computeTaps(height, newHeight);
  for (let y = 0; y < newHeight; y++) {
    const { first, weights } = down[y]!;
    for (let x = 0; x < newWidth; x++) {
      let [a, b, c, alpha] = [0, 0, 0, 0];
      for (let index = 0; index < weights.length; index++) {
        const at = ((first + index) * newWidth + x) * 4;
        const weight = weights[index]!;
        a += weight * rows[at]!;
        b += weight * rows[at + 1]!;
        c += weight * rows[at + 2]!;
        alpha += weight * rows[at + 3]!;
      }
      if (alpha > 0) {
        const at = (y * newWidth + x) * 4;
        scaled[at] = Math.round(a / alpha);
        scaled[at + 1] = Math.round(b / alpha);
        scaled[at + 2] = Math.round(c / alpha);
        scaled[at + 3] = Math.round(alpha);
      }
    }
  }
  return { width: newWidth, height: newHeight, pixels: scaled };
}
