// Posters: documents without scripts that fill the window, drawn by the shell page itself.
import type { ShellFunctions } from './desktop-functions';
import { make } from './layer';

type TrustedTypes = { createPolicy(name: string, rules: object): { createHTML(html: string): string } };

// Not quite opaque: the browser would stop painting the views behind it, and the window waits for their first picture.
const STYLE = 'position:fixed;inset:0;z-index:800000;opacity:.999';

export function createShellPosters(): ShellFunctions {
  const posters = new Map<number, HTMLElement>();
  const { trustedTypes } = globalThis as unknown as { trustedTypes: TrustedTypes };
  const policy = trustedTypes.createPolicy('poster', { createHTML: (html: string) => html });

  return {
    /** Answers when it can be shown. */
    createPoster(poster: number, html: string) {
      // With an origin of its own, it would get a process of its own.
      const frame = make('iframe', { sandbox: 'allow-same-origin', inert: true }) as HTMLIFrameElement;
      frame.style.cssText = 'display:block;width:100%;height:100%;border:0';
      frame.srcdoc = policy.createHTML(html);
      const cover = make('div', {}, frame); // takes the clicks, which are not for the views behind it
      cover.style.cssText = STYLE;
      posters.set(poster, cover);
      document.body.append(cover);
      return new Promise<void>((loaded) => frame.addEventListener('load', () => loaded()));
    },
    showPoster(poster: number, isShown: boolean) {
      posters.get(poster)?.style.setProperty('display', isShown ? 'block' : 'none');
    },
    removePoster(poster: number) {
      posters.get(poster)?.remove();
      posters.delete(poster);
    },
  };
}
