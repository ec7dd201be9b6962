// How a package can fail: while it is made, and when it is read.
export class PackageError extends Error {
  override readonly name = 'PackageError';

  constructor(
    readonly reason: 'decrypt_failed' | 'incompatible',
    message: string,
  ) {
    super(message);
  }
}

export function refuseDamaged(message: string): never {
  throw new PackageError('decrypt_failed', message);
}

export class StaleFileError extends Error {
  override readonly name = 'StaleFileError';
  override readonly message = 'berkas penyimpanan berubah saat paket disusun';
}

/** The receiver would refuse it. */
export class TooLargeError extends Error {
  override readonly name = 'TooLargeError';

  constructor(readonly plainBytes: number) {
    super('paket terlalu besar');
  }
}
