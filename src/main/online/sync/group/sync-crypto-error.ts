// A failure of sealing or opening. Callers decide by its code; nobody reads its message.
export class SyncCryptoError extends Error {
  override readonly name = 'SyncCryptoError';

  constructor(
    readonly code: 'invalid' | 'too_large' | 'decrypt' | 'kdf',
    message: string,
  ) {
    super(message);
  }
}
