// Whoever opens the application in the moment in which an update is installed still starts the old version: its file is
// replaced while it begins to run.
import { closeSync, openSync, readSync } from 'node:fs';
import { basename } from 'node:path';
import type { App } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';

const HEAD_BYTES = 4_096;

function readHead(image: string): string {
  const file = openSync(image, 'r');
  try {
    const head = Buffer.alloc(HEAD_BYTES);
    return head.toString('latin1', 0, readSync(file, head));
  } finally {
    closeSync(file);
  }
}

/**
 * Another version lies where ours was started from. The first lines of an image name the folder that it runs in, so that
 * none can seem replaced to the process that it has just started: nobody starts anew for ever.
 */
export function isImageReplaced(
  { name, appFolder }: Pick<App, 'name' | 'appFolder'>,
  { APPIMAGE: image, APPDIR: unpacked }: Readonly<Record<string, string | undefined>>,
): boolean {
  if (!image || unpacked !== appFolder) return false; // one that another image has started has that one's variables
  const head = attempt(
    () => readHead(image),
    () => '', // it is gone, and we are the only version left
  );
  return head.startsWith(`#!/bin/sh\n# ${name} `) && !head.includes(`/${basename(unpacked)}"`);
}
