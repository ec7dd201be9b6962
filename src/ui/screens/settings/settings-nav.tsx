// The sections of the settings, in groups.
import { Tabs } from 'radix-ui';
import { useEffect, useRef } from 'react';
import { TabList } from '../../kit/controls/arrow-groups';
import { cn } from '../../kit/controls/class-names';
import { Tooltip } from '../../kit/controls/tooltip';
import { AttentionDot } from '../../kit/settings-pages/attention-dot';
import { type LoadedSection, useSections } from '../../kit/settings-pages/sections';
import { SETTINGS_GROUPS, type SettingsSection } from '../../logic/settings-focus/settings-sections';
import { useTranslator } from '../../texts/ui-translator';

/**
 * Draws the vertical list of settings sections, as icons with labels or, when compact, as icons
 * with tooltips. The loaded sections are sorted into the fixed groups, and each becomes a tab
 * trigger whose value is the section id, so choosing one is handled by the surrounding Tabs.Root.
 * A section can bring its own attention hook, whose tone puts a dot on its entry. The list stays
 * mounted while hidden, and scrolls to the selected entry when it shows.
 */
const NONE = () => null;

function Entry({ section, isCompact }: { section: LoadedSection; isCompact: boolean }) {
  const { t } = useTranslator();
  // NONE stands in for a section without an attention hook, so that a hook is called on every
  // render and no condition is needed around it.
  const { id, Icon, useAttention = NONE } = section;
  const tone = useAttention();
  const label = t(`settings.tabs.${id}`);
  // The tooltip is off in the wide layout, where the label is already visible. In the compact one
  // the label stays in the page for screen readers only.
  return (
    <Tooltip content={label} side="right" disabled={!isCompact}>
      <Tabs.Trigger
        value={id}
        className={cn(
          'no-drag relative flex shrink-0 items-center gap-2.5 rounded-md text-left text-body-sm text-muted transition-colors duration-150',
          'hover:bg-hover hover:text-foreground aria-selected:bg-selected aria-selected:font-medium aria-selected:text-foreground',
          '[&_svg]:size-4 [&_svg]:shrink-0 aria-selected:[&_svg]:text-accent-text',
          isCompact ? 'size-9.5 justify-center' : 'h-8 w-full px-3',
        )}
      >
        <Icon aria-hidden />
        <span className={isCompact ? 'sr-only' : 'min-w-0 flex-1 truncate'}>{label}</span>
        {tone && <AttentionDot tone={tone} className={isCompact ? 'absolute top-1.5 right-1.5' : undefined} />}
      </Tabs.Trigger>
    </Tooltip>
  );
}

export type SettingsNavProps = { selected: SettingsSection; isCompact: boolean; isHidden: boolean };

export function SettingsNav({ selected, isCompact, isHidden }: SettingsNavProps) {
  const { t } = useTranslator();
  const sections = useSections();
  const list = useRef<HTMLDivElement>(null);
  // A search or a link may have led to one that lies further down.
  useEffect(() => {
    // A hidden list has no layout to scroll, so the effect waits and runs again when `isHidden`
    // changes. With `nearest`, an entry that is already in view does not move.
    if (!isHidden) list.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' });
  }, [isHidden, selected]);
  // Groups keep the order of SETTINGS_GROUPS, but inside a group the entries follow the order of
  // the loaded sections. A section that no group names does not appear, and a group without loaded
  // sections is dropped, so no heading stands alone.
  const groups = SETTINGS_GROUPS.map(({ id, sections: members }) => ({
    id,
    entries: sections.filter((section) => (members as readonly string[]).includes(section.id)),
  })).filter(({ entries }) => entries.length > 0);
  // `place` counts the groups that are left after filtering, so the first visible one gets neither
  // a divider nor the extra space above it.
  return (
    <TabList
      ref={list}
      aria-label={t('settings.title')}
      hidden={isHidden}
      className="flex flex-col gap-px not-[[hidden]]:flex"
    >
      {groups.map(({ id, entries }, place) => (
        <div key={id} role="presentation" className="contents">
          {isCompact ? (
            place > 0 && <span aria-hidden className="mx-auto my-1.5 h-px w-6 shrink-0 bg-line-strong" />
          ) : (
            <span aria-hidden className={cn('px-3 pb-1 font-medium text-micro text-subtle', place > 0 && 'pt-4')}>
              {t(`settings.groups.${id}`)}
            </span>
          )}
          {entries.map((section) => (
            <Entry key={section.id} section={section} isCompact={isCompact} />
          ))}
        </div>
      ))}
    </TabList>
  );
}
