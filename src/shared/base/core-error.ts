// The failure that a user should read: a fixed code for the program, a translated text for the person.
// A code is a word or words in lower snake case and never changes with the language.
export class CoreError extends Error {
  override readonly name = 'CoreError';

  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export const isCoreError = (value: unknown): value is CoreError => value instanceof CoreError;
