// Where the engine lies, and whether it is the one that this application was built with.
import { timingSafeEqual } from 'node:crypto';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import type { App } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { sha256File } from '../../base/storage/sha256-file';
import type { EngineLocation } from './contract';

const SHA256 = /^[0-9a-f]{64}$/;
const ENGINE_MAX_BYTES = 256 * 1_024 * 1_024;

export type EngineLocationFacts = {
  app: Pick<App, 'isPackaged' | 'platform' | 'arch' | 'appFolder' | 'resourcesFolder'>;
  environment: Readonly<Record<string, string | undefined>>;
  /** From the build; empty without one. */
  embeddedSha256: string;
};

const isFile = (path: string) =>
  attempt(
    () => statSync(path).isFile(),
    () => false,
  );

export function resolveEngineBinary({ app, environment, embeddedSha256 }: EngineLocationFacts): EngineLocation {
  const { isPackaged, platform, arch, appFolder, resourcesFolder } = app;
  const engineBinaryName = platform === 'win32' ? 'hvchat-engine.exe' : 'hvchat-engine';
  const given = (variable: string) => (isPackaged ? '' : (environment[variable]?.trim() ?? ''));
  const shipped = isPackaged
    ? join(resourcesFolder ?? appFolder, 'bin', engineBinaryName)
    : join(appFolder, 'resources/bin', `${platform}-${arch}`, engineBinaryName);
  const path = given('HV_CHAT_ENGINE_PATH') || shipped;
  if (!isFile(path)) return { available: false, why: 'no_binary' };
  if (isPackaged && !SHA256.test(embeddedSha256)) return { available: false, why: 'no_fingerprint' };
  return { available: true, path, sha256: given('HV_CHAT_ENGINE_SHA256').toLowerCase() || embeddedSha256 };
}

export type EngineIntegrity = 'ok' | 'mismatch' | 'unreadable' | 'too_large';

export async function checkEngineIntegrity(
  path: string,
  expected: string,
  maxBytes = ENGINE_MAX_BYTES,
): Promise<EngineIntegrity> {
  if (expected === '') return 'ok'; // only a development build without a stamp comes here
  if (!SHA256.test(expected)) return 'mismatch';
  const digest = await sha256File(path, maxBytes).catch(() => 'unreadable' as const);
  if (typeof digest === 'string') return digest;
  return timingSafeEqual(digest, Buffer.from(expected, 'hex')) ? 'ok' : 'mismatch';
}
