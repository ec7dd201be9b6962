// The last sharp pictures of the services, so that one can be shown while a new one is being taken.

const MAX_PICTURES = 6;

export type SnapshotCache = ReturnType<typeof createSnapshotCache>;

export function createSnapshotCache() {
  const pictures = new Map<string, string>(); // oldest first
  let generation = 0;

  return Object.freeze({
    get: (serviceId: string | null): string | null => (serviceId !== null && pictures.get(serviceId)) || null,

    /** Read it before a picture is taken and hand it to `remember`. */
    token: () => generation,

    /** Keeps the picture, unless something was forgotten since the token was read: it may show what must not be seen. */
    remember(serviceId: string, picture: string, token: number) {
      if (token !== generation) return;
      pictures.delete(serviceId);
      pictures.set(serviceId, picture);
      if (pictures.size > MAX_PICTURES) pictures.delete(pictures.keys().next().value as string);
    },

    /** Drops the pictures of these services, or all. */
    forget(serviceIds?: readonly string[]) {
      generation++;
      if (!serviceIds) return pictures.clear();
      for (const id of serviceIds) pictures.delete(id);
    },
  });
}
