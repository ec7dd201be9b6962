// Where the program that speaks to Windows Hello lies, and how it is told from any other.
import { timingSafeEqual } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { App } from '../../../../host/api';
import { sha256File } from '../../../base/storage/sha256-file';

/** Of the program that is shipped with this build. While it is empty, a packaged build has no Windows Hello. */
const HELLO_SHA256 = '';
export const HELLO_MAX_BYTES = 64 * 1024 * 1024;

export type HelloCommand = {
  readonly command: string;
  /** They come before our own. */
  readonly args: readonly string[];
  readonly expectVersion: string;
  readonly integrity: { readonly sha256: string; readonly required: boolean };
};

export function resolveHelloCommand(
  app: Pick<App, 'platform' | 'arch' | 'version' | 'isPackaged' | 'appFolder' | 'resourcesFolder'>,
): HelloCommand | null {
  const { platform, arch, version, isPackaged, appFolder, resourcesFolder } = app;
  const folder = resourcesFolder
    ? join(resourcesFolder, 'bin')
    : join(appFolder, 'resources/bin', `${platform}-${arch}`);
  const command = join(folder, 'hv-hello.exe');
  if (!existsSync(command)) return null;
  return { command, args: [], expectVersion: version, integrity: { sha256: HELLO_SHA256, required: isPackaged } };
}

export type IntegrityResult =
  { ok: true } | { ok: false; reason: 'no_fingerprint' | 'unreadable' | 'too_large' | 'mismatch' };

export async function checkHelloIntegrity(path: string, expected: string): Promise<IntegrityResult> {
  if (!/^[0-9a-f]{64}$/i.test(expected.trim())) return { ok: false, reason: 'no_fingerprint' };
  const digest = await sha256File(path, HELLO_MAX_BYTES).catch(() => 'unreadable' as const);
  if (typeof digest === 'string') return { ok: false, reason: digest };
  return timingSafeEqual(digest, Buffer.from(expected.trim(), 'hex'))
    ? { ok: true }
    : { ok: false, reason: 'mismatch' };
}
