// A card of settings under a heading; thin lines part its rows.
import { type ReactNode, useId } from 'react';
import { InfoTip } from '../controls/info-tip';

export type SettingsSubsectionHeadProps = {
  title: ReactNode;
  description?: ReactNode;
  /** Opens from a small "i" behind the title. */
  info?: ReactNode;
  action?: ReactNode;
  /** It stands under another heading. */
  isMinor?: boolean;
};

/** Also stands alone, above something that is no card of rows. */
export function SettingsSubsectionHead({ title, description, info, action, isMinor }: SettingsSubsectionHeadProps) {
  const titleId = useId();
  const Title = isMinor ? 'h4' : 'h3';
  return (
    <div className="mb-2 flex items-end gap-3">
      <div className="min-w-0 flex-1">
        <div className="flex min-h-5 items-center gap-1">
          <Title id={titleId} className={isMinor ? 'text-body-sm' : 'font-semibold text-body-sm'}>
            {title}
          </Title>
          {info && <InfoTip content={info} labelledBy={titleId} />}
        </div>
        {description && <p className="text-caption text-muted">{description}</p>}
      </div>
      {action}
    </div>
  );
}

export const SettingsSection = ({
  title,
  children,
  ...heading
}: Partial<SettingsSubsectionHeadProps> & { children: ReactNode }) => (
  <section>
    {title && <SettingsSubsectionHead title={title} {...heading} />}
    <div className="divide-y divide-line rounded-lg border border-line bg-surface shadow-low">{children}</div>
  </section>
);
