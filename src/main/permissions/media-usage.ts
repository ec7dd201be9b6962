// Knows which pages use the microphone or the camera now, as the pages themselves report it.
import type { MediaKindChoice } from './media-kinds';

/** Live tracks of one page. */
export type MediaTracks = { mic: number; cam: number };

export class MediaUsageTracker {
  readonly #pages = new Map<number, MediaTracks & { serviceId: string }>();

  report(serviceId: string, pageId: number, { mic, cam }: MediaTracks): void {
    if (mic <= 0 && cam <= 0) this.#pages.delete(pageId);
    else this.#pages.set(pageId, { serviceId, mic, cam });
  }

  /** The page is gone, or shows another document. */
  drop(pageId: number): void {
    this.#pages.delete(pageId);
  }

  inUse(serviceId: string, choice: MediaKindChoice): boolean {
    return [...this.#pages.values()].some(
      (page) =>
        page.serviceId === serviceId && ((choice !== 'video' && page.mic > 0) || (choice !== 'audio' && page.cam > 0)),
    );
  }

  forget(serviceId: string): void {
    for (const [pageId, page] of this.#pages) if (page.serviceId === serviceId) this.#pages.delete(pageId);
  }
}
