// Knows which pages use the microphone or the camera now, as the pages themselves report it. Frames inside them report
// nothing: what they may have used counts until the page shows another document.
import type { Page } from '../../../host/api';
import type { MediaKindChoice } from './media-kinds';

/** Live tracks. */
export type MediaTracks = { mic: number; cam: number };
export type CapturingPage = Pick<Page, 'onDestroyed' | 'onProcessGone' | 'onCommitted' | 'onLoadFailed'>;

type Use = { readonly serviceId: string; own: MediaTracks; inFrames: MediaTracks };

const uses = ({ mic, cam }: MediaTracks, choice: MediaKindChoice) =>
  (choice !== 'video' && mic > 0) || (choice !== 'audio' && cam > 0);

export class MediaUsageTracker {
  readonly #pages = new Map<CapturingPage, Use>();
  readonly #followed = new WeakSet<CapturingPage>();

  report(serviceId: string, page: CapturingPage, own: MediaTracks): void {
    this.#useOf(serviceId, page).own = own;
  }

  /** A frame in the page may capture from now on. */
  noteFrame(serviceId: string, page: CapturingPage, kinds: readonly string[]): void {
    const use = this.#useOf(serviceId, page);
    const { mic, cam } = use.inFrames;
    use.inFrames = { mic: kinds.includes('audio') ? 1 : mic, cam: kinds.includes('video') ? 1 : cam };
  }

  inUse(serviceId: string, choice: MediaKindChoice): boolean {
    return this.#usesOf(serviceId).some(({ own }) => uses(own, choice));
  }

  /** Also true when only a frame could tell. */
  mayBeInUse(serviceId: string, choice: MediaKindChoice): boolean {
    return this.inUse(serviceId, choice) || this.#usesOf(serviceId).some(({ inFrames }) => uses(inFrames, choice));
  }

  forget(serviceId: string): void {
    for (const [page, use] of this.#pages) if (use.serviceId === serviceId) this.#pages.delete(page);
  }

  #usesOf(serviceId: string): Use[] {
    return [...this.#pages.values()].filter((use) => use.serviceId === serviceId);
  }

  #useOf(serviceId: string, page: CapturingPage): Use {
    const known = this.#pages.get(page);
    if (known) return known;
    const use: Use = { serviceId, own: { mic: 0, cam: 0 }, inFrames: { mic: 0, cam: 0 } };
    this.#pages.set(page, use);
    this.#follow(page);
    return use;
  }

  #follow(page: CapturingPage): void {
    if (this.#followed.has(page)) return;
    this.#followed.add(page);
    const drop = () => void this.#pages.delete(page);
    page.onDestroyed(drop);
    page.onProcessGone(drop);
    page.onCommitted(drop);
    page.onLoadFailed(({ isMainFrame }) => isMainFrame && drop()); // an error page has taken its place
  }
}
