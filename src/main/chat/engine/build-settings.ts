// What the build says of the chat: the engine that belongs to it, and the vendor's chat server. A build without a
// vendor has no server.
declare const HVCHAT_BUILD: { readonly engineStamp: string; readonly url: string; readonly pins: string } | undefined;

const ENGINE_SHA256_TAG = 'hvchat-engine-sha256:';
// Tests run the sources, which nothing has built.
const build = typeof HVCHAT_BUILD === 'undefined' ? { engineStamp: '', url: '', pins: '' } : HVCHAT_BUILD;

export const engineDigestFrom = (stamp: string) =>
  /^[0-9a-f]{64}$/.test(stamp.slice(ENGINE_SHA256_TAG.length)) && stamp.startsWith(ENGINE_SHA256_TAG)
    ? stamp.slice(ENGINE_SHA256_TAG.length)
    : '';

/** Empty for an unstamped development build. */
export const embeddedEngineSha256 = () => engineDigestFrom(build.engineStamp);

export const PRODUCTION_CHAT_URL = build.url;
/** Of the key in use and the next one. */
export const PRODUCTION_CHAT_PINS: readonly string[] = build.pins.split(',').filter((pin) => pin !== '');
