// The sections of the kit's page.
import type { ReactNode } from 'react';
import { ACCENTS } from '../../shared/app/accents';
import { ButtonSection } from './buttons';
import { FieldSection } from './fields';
import { MarkSection } from './marks';
import { MessageSection } from './messages';
import { OverlaySection } from './overlays';
import { TokenSection } from './tokens';
import { WidgetSection } from './widgets';

const SECTIONS: Record<string, () => ReactNode> = {
  tokens: TokenSection,
  buttons: ButtonSection,
  fields: FieldSection,
  messages: MessageSection,
  marks: MarkSection,
  widgets: WidgetSection,
  overlays: OverlaySection,
};

export function KitPage({ only }: { only: string | null }) {
  const shown = Object.entries(SECTIONS).filter(([name]) => only === null || only.split(',').includes(name));
  return (
    <main className="h-full overflow-y-auto bg-canvas px-8 py-7 [.whole_&]:h-auto">
      <nav className="mb-6 flex flex-wrap items-center gap-4 text-caption">
        {['dark', 'light'].map((theme) => (
          <a key={theme} className="text-accent-text" href={`?theme=${theme}`}>
            {theme}
          </a>
        ))}
        {ACCENTS.map((accent) => (
          <a key={accent} data-accent={accent} className="text-accent-text" href={`?accent=${accent}`}>
            {accent}
          </a>
        ))}
      </nav>
      <div className="mx-auto flex max-w-[1100px] flex-col gap-9">
        {shown.map(([name, Section]) => (
          <section key={name} className="flex flex-col gap-5">
            <h2 className="font-semibold text-headline capitalize">{name}</h2>
            <Section />
          </section>
        ))}
      </div>
    </main>
  );
}
