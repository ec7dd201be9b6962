// Which paths a package may name. They become file names on another computer, whatever its system.
export const STORAGE_PARTS = ['localStorage', 'sessionStorage', 'indexedDB'] as const;
export type StoragePart = (typeof STORAGE_PARTS)[number];
export const PACKAGE_PARTS = ['config', 'cookies', ...STORAGE_PARTS] as const;
export type PackagePart = (typeof PACKAGE_PARTS)[number];

/** What the application writes and reads itself. All other files are the browser's. */
export const DOCUMENTS = {
  config: 'config.json',
  cookies: 'cookies.json',
  pages: 'Session Storage/pages.json',
} as const;
export const isDocument = (path: string) => Object.values<string>(DOCUMENTS).includes(path);

const MAX_PATH_CHARS = 512;
const MAX_SEGMENT_CHARS = 255;
const WINDOWS_RESERVED = /^(?:con|prn|aux|nul|(?:com|lpt)[0-9¹²³])(?:\..*)?$/is;
const UNSAFE_SEGMENT = /[\p{Cc}<>:"|?*\\]|[. ]$/u; // "." and ".." too

const SHAPES: Readonly<Record<PackagePart, RegExp>> = {
  config: /^config\.json$/,
  cookies: /^cookies\.json$/,
  localStorage: /^Local Storage\/leveldb\/[^/]+$/,
  sessionStorage: /^Session Storage\/[^/]+$/,
  indexedDB: /^IndexedDB\/[^/]+\.indexeddb\.(?:leveldb\/[^/]+|blob(?:\/[^/]+){1,6})$/,
};

/** Locks, logs and journals belong to the browser that runs here. */
const isExcludedStorageFile = (name: string) => /^(?:LOCK|LOG|LOG\.old)$|(?:\.tmp|-journal|-wal|-shm)$/.test(name);

const isSafeSegment = (segment: string) =>
  segment !== '' &&
  segment.length <= MAX_SEGMENT_CHARS &&
  !UNSAFE_SEGMENT.test(segment) &&
  !WINDOWS_RESERVED.test(segment);

/** Its segments, or null. */
export function safeRelativePath(path: string): string[] | null {
  const segments = path.split('/');
  return path.length <= MAX_PATH_CHARS && segments.every(isSafeSegment) ? segments : null;
}

export function pathAllowedForPart(part: PackagePart, path: string): boolean {
  const name = safeRelativePath(path)?.at(-1);
  return name !== undefined && SHAPES[part].test(path) && !isExcludedStorageFile(name);
}
