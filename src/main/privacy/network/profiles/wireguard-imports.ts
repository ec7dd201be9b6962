// Reads WireGuard files and keeps them for a few minutes, so that the page needs only a token and never sees a key.
import { randomBytes } from 'node:crypto';
import { constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { attempt } from '../../../../shared/base/attempt';
import { printableLabel } from '../../../../shared/base/clean-text';
import {
  type ProfileInput,
  WIREGUARD_MAX_BYTES,
  type WireguardImport,
} from '../../../../shared/privacy/network-profile';
import { ProfileValidationError } from './profile-validation-error';
import { parseWireguardConfig } from './wireguard-config';

const WG_IMPORT_TTL_MS = 600_000;
const WG_IMPORT_MAX = 5;

export type WireguardImports = ReturnType<typeof createWireguardImports>;

/** A pipe would never end and a file may grow, so neither the kind nor the size is taken on trust. */
async function readBeginning(path: string): Promise<Buffer> {
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK);
  try {
    if (!(await file.stat()).isFile()) throw new Error('bukan berkas biasa');
    const { buffer, bytesRead } = await file.read(Buffer.alloc(WIREGUARD_MAX_BYTES + 1));
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

function refuse(key: ProfileValidationError['key']): never {
  throw new ProfileValidationError(key);
}

/** Its operations refuse with a `ProfileValidationError`. */
export function createWireguardImports(now: () => number) {
  const held = new Map<string, { config: string; expiresAt: number }>();

  function prune() {
    for (const [token, { expiresAt }] of held) if (expiresAt <= now()) held.delete(token);
  }

  return Object.freeze({
    async read(path: string): Promise<WireguardImport> {
      const bytes = await readBeginning(path).catch(() => refuse('val.fileRead'));
      if (bytes.length > WIREGUARD_MAX_BYTES) refuse('val.fileTooLarge');
      const text = attempt(
        () => new TextDecoder('utf-8', { fatal: true }).decode(bytes),
        () => refuse('val.fileNotText'),
      );
      const parsed = parseWireguardConfig(text);
      if (!parsed.ok) throw new ProfileValidationError('val.invalid', {}, parsed.issue);

      prune();
      for (const token of held.keys()) if (held.size >= WG_IMPORT_MAX) held.delete(token);
      const token = `wgi-${randomBytes(16).toString('hex')}`;
      held.set(token, { config: parsed.canonical, expiresAt: now() + WG_IMPORT_TTL_MS });
      const hasPresharedKey = parsed.config.peers.some(({ presharedKey }) => presharedKey !== null);
      const fileName = printableLabel(basename(path), 128) || 'wireguard.conf';
      return { token, fileName, summary: { ...parsed.summary, hasPresharedKey } };
    },

    /** The input with the configuration in place of its token. */
    resolve({ wireguardImportToken: token, ...input }: ProfileInput): ProfileInput {
      if (token === undefined) return input;
      prune();
      return { ...input, wireguardConfig: held.get(token)?.config ?? refuse('val.importExpired') };
    },
    useUp: ({ wireguardImportToken: token }: ProfileInput) => void (token && held.delete(token)),
  });
}
