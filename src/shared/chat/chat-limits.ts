// The limits that the engine, the core and the chat screens agree on. Texts are measured in UTF-16 units.
export const HVCHAT_LIMITS = Object.freeze({
  textMax: 32_000,
  titleMax: 100,
  labelMax: 64,
  deviceLabelBytes: 32,
  readLimitMax: 200,
  searchLimitMax: 100,
  queryMax: 256,
  resolveMax: 50,
  accountsMax: 256,
  usernameInputMax: 64,
  displayNameInputMax: 400,
  resetCodeMax: 32,
  emojiMax: 32,
  evidenceMax: 20,
  lineMaxBytes: 8 * 1_024 * 1_024,
});

/** The least time between the preview of a link offer and its approval. */
export const HVCHAT_LINK_CONFIRM_MS = 5_000;
