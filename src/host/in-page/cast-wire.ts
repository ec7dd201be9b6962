// What the host and a page that receives another page's pictures say to each other. The page numbers its casts.

/** In pixels of the screen. A picture keeps its shape and is never enlarged. */
export type CastLimits = { maxWidth: number; maxHeight: number; maxFps: number };

export const CAST_MESSAGES = {
  // From the page; each begins with the number.
  start: 'host:startCast', // a request, with the limits; answers whether it is allowed
  limit: 'host:limitCast',
  taken: 'host:castPictureTaken',
  stop: 'host:stopCast',
  // From the host.
  news: 'host:castNews',
} as const;

/** A JPEG in Base64. Null: the cast has ended. */
export type CastNews = { cast: number; picture: string | null };
