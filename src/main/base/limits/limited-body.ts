// Reads an answer whose length somebody else decides.

/** Null when it is longer than that; the rest is not read. Fails when it breaks off. */
export async function readLimitedBytes(
  body: AsyncIterable<Uint8Array>,
  maxBytes: number,
  onPart?: () => void,
): Promise<Buffer | null> {
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of body) {
    onPart?.();
    size += part.length;
    if (size > maxBytes) return null;
    parts.push(part);
  }
  return Buffer.concat(parts);
}

export const readLimitedText = async (...words: Parameters<typeof readLimitedBytes>) =>
  (await readLimitedBytes(...words))?.toString() ?? null;
