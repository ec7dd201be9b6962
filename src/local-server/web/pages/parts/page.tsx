// The two frames of a page: the portal with its navigation, and a lone card for those who are not in yet.
import type { ReactNode } from 'react';
import { TEAM_PANEL_UA_TOKEN } from '../../../../shared/sharing/team-contract';
import { Button } from '../../../../ui/kit/controls/button';
import { Callout } from '../../../../ui/kit/controls/callout';
import { cn } from '../../../../ui/kit/controls/class-names';
import { LogoMark } from '../../../../ui/kit/icons/brand-mark';
import { Wordmark } from '../../../../ui/kit/icons/wordmark';
import type { Visitor } from '../../contract';
import { ask } from '../server';
import { texts } from '../texts/texts';

export const CARD = 'rounded-lg border border-line bg-surface shadow-low';
const LINKS = {
  '/': 'dashboard',
  '/live-view': 'liveView',
  '/tim': 'team',
  '/perangkat': 'devices',
  '/ai': 'ai',
  '/notifikasi': 'notifications',
  '/akun': 'account',
  '/akun/keamanan': 'security',
} as const;

/** The application's team panel has a bar of its own above this page. */
const isInPanel = navigator.userAgent.includes(`${TEAM_PANEL_UA_TOKEN}/`);

const Brand = () => (
  <a href="/" className="flex items-center gap-2 rounded-md">
    <LogoMark size={28} />
    <Wordmark label="Halvana" />
  </a>
);

async function signOut() {
  // What was being written is for nobody else who uses this browser.
  await ask('sign-out', {}).then(
    () => sessionStorage.clear(),
    () => {}, // the next page shows that nobody has left
  );
  location.assign('/');
}

export function Portal({ visitor: { account }, children }: { visitor: Visitor; children: ReactNode }) {
  return (
    <div className="flex h-full flex-col">
      <header
        hidden={isInPanel}
        className="flex flex-wrap items-center gap-x-6 gap-y-2 border-line border-b bg-frame px-5 py-2.5"
      >
        <Brand />
        <nav className="flex flex-1 flex-wrap gap-1 max-lg:order-last max-lg:basis-full">
          {Object.entries(LINKS).map(([path, name]) => (
            <Button
              key={path}
              asChild
              variant="ghost"
              size="sm"
              className="aria-[current]:bg-selected aria-[current]:text-foreground"
            >
              <a href={path} aria-current={path === location.pathname ? 'page' : undefined}>
                {texts.nav[name]}
              </a>
            </Button>
          ))}
        </nav>
        <span className="min-w-0 truncate text-right text-muted max-lg:flex-1">{account.email}</span>
        <Button size="sm" onClick={() => void signOut()}>
          {texts.nav.signOut}
        </Button>
      </header>
      <main className="flex min-h-0 flex-1 flex-col gap-4 overflow-auto p-5">
        {account.status !== 'active' && <Callout tone="danger" title={texts.refusals.account_suspended} />}
        {children}
      </main>
    </div>
  );
}

export const Column = ({ title, intro, children }: { title: string; intro?: string; children: ReactNode }) => (
  <div className="mx-auto flex w-full max-w-2xl flex-col gap-6 py-4">
    <title>{`${title} · Halvana`}</title>
    <div>
      <h1 className="font-semibold text-headline">{title}</h1>
      {intro && <p className="mt-1 text-body text-muted">{intro}</p>}
    </div>
    {children}
  </div>
);

export const Section = ({ title, body, children }: { title: string; body?: string; children: ReactNode }) => (
  <section className={cn(CARD, 'flex flex-col gap-3.5 p-5')}>
    <div>
      <h2 className="font-semibold text-subtitle">{title}</h2>
      {body && <p className="mt-0.5 text-muted">{body}</p>}
    </div>
    {children}
  </section>
);

export const LoneCard = ({ title, children }: { title: string; children: ReactNode }) => (
  <main className="mx-auto flex min-h-full w-full max-w-md flex-col items-center justify-center gap-6 p-5">
    <title>{`${title} · Halvana`}</title>
    <Brand />
    <div className={cn(CARD, 'flex w-full flex-col gap-4 p-6')}>
      <h1 className="font-semibold text-title">{title}</h1>
      {children}
    </div>
    <p className="text-balance text-center text-caption text-muted">{texts.common.standIn}</p>
  </main>
);
