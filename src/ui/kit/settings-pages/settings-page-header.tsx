// The frame of every section's page: its name, what it is about, and its settings.
import type { ReactNode } from 'react';
import type { AppTextKey } from '../../logic/actions/attempt';
import type { SettingsSection } from '../../logic/settings-focus/settings-sections';
import { useTranslator } from '../../texts/ui-translator';
import { useSection } from './sections';

/**
 * Puts a header above a section's settings, built mostly from the section's id: it finds the icon
 * among the loaded sections and forms the key of the title. Description and action are optional,
 * and SettingsStack spaces the cards that a page passes as children.
 */
export type SettingsPageHeaderProps = {
  section: SettingsSection;
  description?: AppTextKey;
  action?: ReactNode;
  children: ReactNode;
};

export function SettingsPageHeader({ section, description, action, children }: SettingsPageHeaderProps) {
  const { t } = useTranslator();
  // useSection also finds sections that are hidden at the moment. Where the id is not among those
  // provided, the header is drawn without an icon.
  const Icon = useSection(section)?.Icon;
  return (
    <>
      <header className="mb-6 flex flex-wrap items-center gap-x-3.5 gap-y-3">
        {Icon && (
          <span className="flex size-10 shrink-0 items-center justify-center rounded-lg border border-line bg-raised text-accent-text shadow-low">
            <Icon aria-hidden className="size-5" />
          </span>
        )}
        <div className="min-w-0 flex-1 basis-50">
          <h2 className="font-semibold text-title">{t(`settings.tabs.${section}`)}</h2>
          {description && <p className="text-body-sm text-muted">{t(description)}</p>}
        </div>
        {action}
      </header>
      {children}
    </>
  );
}

/** The cards of one page or tab, one below the other. */
export const SettingsStack = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-col gap-7">{children}</div>
);
