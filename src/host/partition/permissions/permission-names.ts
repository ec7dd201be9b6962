// The permissions that an embedding element asks for, under the names that the core knows.

/** A download is asked about when its name and size are known. The file system is the partition's own storage. */
export const GRANTED_BY_HOST: ReadonlySet<string> = new Set(['download', 'filesystem']);

/** "media", "geolocation", "fullscreen", "pointerLock" and "hid" are the same on both sides. */
const CORE_NAMES: Record<string, string> = {
  clipboardSanitizedWrite: 'clipboard-sanitized-write',
  clipboardReadWrite: 'clipboard-read',
};

export const toCorePermission = (name: string): string => CORE_NAMES[name] ?? name;
