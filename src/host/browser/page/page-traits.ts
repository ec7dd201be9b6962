// What a page and its frames are told about the browser they run in: its name, its languages, and whether it looks light
// or dark.
import type { Session } from '../../api';
import { type BrowserFacts, resolveIdentity } from '../process/browser-facts';
import type { Target } from '../target';

export type PageTraits = ReturnType<typeof createPageTraits>;
export type PageTraitsDeps = {
  /** The page's own and those of its cross-site frames. */
  targets: Iterable<Target>;
  session: Pick<Session, 'userAgent' | 'languages'>;
  commonUserAgent: () => string;
  /** What the browser says about itself beside the user agent. */
  browserFacts: () => BrowserFacts | null;
  colourScheme: () => string;
};

export function createPageTraits({ targets, session, commonUserAgent, browserFacts, colourScheme }: PageTraitsDeps) {
  let ownUserAgent = '';

  const userAgent = () => ownUserAgent || session.userAgent || commonUserAgent();
  const identity = () => resolveIdentity(userAgent(), session.languages, browserFacts());

  function tellIdentity(target: Target) {
    target.send('Emulation.setUserAgentOverride', identity());
  }

  function tellColourScheme(target: Target) {
    const features = [{ name: 'prefers-color-scheme', value: colourScheme() }];
    target.send('Emulation.setEmulatedMedia', { features });
  }

  return Object.freeze({
    userAgent,
    identity,
    tellIdentity,
    tellColourScheme,
    setUserAgent(text: string) {
      ownUserAgent = text;
      for (const target of targets) tellIdentity(target);
    },
    updateColourScheme() {
      for (const target of targets) tellColourScheme(target);
    },
  });
}
