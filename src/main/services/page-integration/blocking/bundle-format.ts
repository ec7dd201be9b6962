// The container in `engine.bin`: a header, then named parts. scripts/blocker-bundle.mjs writes it.
export const BUNDLE_MAGIC = 'HVAB';
export const BUNDLE_FORMAT = 1;
export const MAX_PARTS = 16;
export const MAX_NAME = 64;

/**
 * Four bytes of magic and three numbers of four bytes each: format, engine version and count of
 * parts.
 */
const HEADER_BYTES = 16;
const PART_NAME = /^[a-z][a-z0-9_-]*$/;

export class BundleFormatError extends Error {
  override readonly name = 'BundleFormatError';
}

/**
 * Reads strictly from front to back, and each `take` moves the offset, so the order of the calls
 * is the layout of the file. Whatever does not fit throws a `BundleFormatError`, and no half-read
 * bundle is returned.
 */
export function decodeBundle(bytes: Buffer): { engineVersion: number; parts: Map<string, Uint8Array> } {
  let offset = 0;
  function take(length: number) {
    // Compares with what is left, so a length from the file that is too large fails before
    // anything is read.
    if (length > bytes.length - offset) throw new BundleFormatError('engine.bin terpotong');
    offset += length;
    return bytes.subarray(offset - length, offset);
  }
  const takeNumber = () => take(4).readUInt32LE();

  if (bytes.length < HEADER_BYTES) throw new BundleFormatError(`engine.bin terlalu pendek (${bytes.length} byte)`);
  if (take(4).toString('latin1') !== BUNDLE_MAGIC) throw new BundleFormatError('engine.bin bukan bundel Halvana');
  const format = takeNumber();
  if (format !== BUNDLE_FORMAT) {
    throw new BundleFormatError(`format engine.bin ${format} tidak dikenal (harus ${BUNDLE_FORMAT})`);
  }
  const engineVersion = takeNumber();
  const count = takeNumber();
  if (count > MAX_PARTS) throw new BundleFormatError(`jumlah bagian tidak wajar (${count})`);

  const parts = new Map<string, Uint8Array>();
  // Each part is a name length, the name, a data length and the data: "ads" with 10 bytes of data
  // takes 4 + 3 + 4 + 10 = 21. The loop counts by the size of the map, which works because a
  // repeated name throws.
  while (parts.size < count) {
    const nameLength = takeNumber();
    if (nameLength < 1 || nameLength > MAX_NAME) throw new BundleFormatError('nama bagian tidak sah');
    const name = take(nameLength).toString();
    if (!PART_NAME.test(name) || parts.has(name)) throw new BundleFormatError(`nama bagian tidak sah: ${name}`);
    parts.set(name, new Uint8Array(take(takeNumber()))); // a copy: the engine cannot read bytes at an odd offset
  }
  // Bytes after the last part mean that the count and the content disagree, so the whole bundle is
  // refused.
  if (offset < bytes.length) throw new BundleFormatError(`ada ${bytes.length - offset} byte sisa di akhir engine.bin`);
  return { engineVersion, parts };
}
