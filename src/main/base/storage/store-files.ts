// The file operations that a state file needs, in one record so that a test can let one of them fail.
import { copyFileSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { type FileData, syncDirAsync, writeAtomic, writeTempFileAsync } from './atomic-write';

export const storeFiles = Object.freeze({
  readText: (path: string): string => readFileSync(path, 'utf8'),
  copy: (from: string, to: string): void => copyFileSync(from, to),
  rename: (from: string, to: string): void => renameSync(from, to),
  list: (folder: string): string[] => readdirSync(folder),
  writeAtomic: (path: string, data: FileData): void => writeAtomic(path, data),
  writeTempFile: (temporary: string, text: string): Promise<void> => writeTempFileAsync(temporary, text),
  syncFolder: syncDirAsync,
  // Removing a file that is not there is a success.
  remove: (path: string): void => rmSync(path, { force: true }),
  removeAsync: (path: string): Promise<void> => rm(path, { force: true }),
});

export type StoreFiles = typeof storeFiles;
