// The one failure of sealing and opening.
export class HpkeError extends Error {
  override readonly name = 'HpkeError';

  constructor(readonly code: 'invalid_key' | 'seq' | 'open_failed' | 'destroyed') {
    super(`hpke: ${code}`);
  }
}
