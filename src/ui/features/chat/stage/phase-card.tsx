// A screen in the place of the chats: a sign, what is the matter, and what can be done.
import type { ReactNode } from 'react';

export type PhaseCardProps = { sign: ReactNode; title: ReactNode; children?: ReactNode; actions?: ReactNode };

export const PhaseCard = ({ sign, title, children, actions }: PhaseCardProps) => (
  <div className="flex min-h-0 flex-1 overflow-y-auto">
    <section className="m-auto flex max-w-[460px] flex-col items-center px-8 py-10 text-center">
      {sign}
      <h2 className="mt-5 text-balance font-semibold text-title">{title}</h2>
      {children && (
        <div className="mt-2 flex flex-col items-center gap-3 text-pretty text-body-sm text-muted">{children}</div>
      )}
      {actions && <div className="mt-6 flex flex-wrap justify-center gap-2">{actions}</div>}
    </section>
  </div>
);

export const PhaseSign = ({
  children,
  tone = 'warning',
}: {
  children: ReactNode;
  tone?: 'warning' | 'danger' | 'accent';
}) => (
  <span
    aria-hidden
    data-tone={tone}
    className="flex size-14 items-center justify-center rounded-xl data-[tone=accent]:bg-accent-soft data-[tone=danger]:bg-danger-soft data-[tone=warning]:bg-warning-soft data-[tone=accent]:text-accent-text data-[tone=danger]:text-danger data-[tone=warning]:text-warning [&_svg]:size-7"
  >
    {children}
  </span>
);
