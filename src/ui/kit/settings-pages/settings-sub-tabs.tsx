// The tabs of a section. They stay in sight while the page scrolls, and lead to a setting that a link asks for.
import { Tabs } from 'radix-ui';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import {
  rememberSettingsTab,
  takeSettingsFocus,
  useSettingsFocusStore,
  useSettingsTabMemory,
} from '../../logic/settings-focus/settings-focus';
import type { SettingsSection } from '../../logic/settings-focus/settings-sections';
import { settingsAnchorLocation, settingsTabsOf } from '../../logic/settings-focus/settings-tabs';
import { useTranslator } from '../../texts/ui-translator';
import { TabList } from '../controls/arrow-groups';
import { closeInfoTips } from '../controls/info-tip';
import { AttentionDot } from './attention-dot';
import type { AttentionTone } from './section-screen';
import { useSection } from './sections';
import { useTabStrip } from './use-tab-strip';
import './settings-sub-tabs.css';

export type SettingsSubTabsProps = {
  section: SettingsSection;
  /** By the id of the tab. A tab without content is not offered; a single one needs no bar. */
  panels: Readonly<Record<string, ReactNode>>;
  attention?: Readonly<Record<string, AttentionTone | null>>;
};

/** The tab that the user saw last, unless a link asks for a setting on another one. */
function useShownTab(section: SettingsSection, offered: readonly string[]): string | undefined {
  const wanted = settingsAnchorLocation(useSettingsFocusStore(({ focus }) => focus ?? ''));
  const remembered = useSettingsTabMemory(({ bySection }) => bySection[section]);
  const forced = wanted?.section === section && offered.includes(wanted.tab) ? wanted.tab : undefined;
  useLayoutEffect(() => {
    if (forced) rememberSettingsTab(section, forced);
  }, [section, forced]);
  return forced ?? (remembered && offered.includes(remembered) ? remembered : offered[0]);
}

export function SettingsSubTabs({ section, panels, attention = {} }: SettingsSubTabsProps) {
  const { t, lang } = useTranslator();
  const labels = useSection(section)?.tabs ?? {};
  const offered = settingsTabsOf(section).filter((tab) => panels[tab]);
  const shown = useShownTab(section, offered);
  const place = useReadingPlace(shown);
  const scroller = useTabStrip([shown, lang, ...offered].join());
  if (shown === undefined) return null;
  if (offered.length === 1) return panels[shown];

  function change(tab: string) {
    closeInfoTips();
    takeSettingsFocus(); // the user's own choice wins over a link
    place.hold();
    rememberSettingsTab(section, tab);
  }

  return (
    <Tabs.Root value={shown} onValueChange={change}>
      <div ref={place.home} />
      <div ref={place.bar} className="settings-tab-bar sticky top-(--settings-sticky-top) z-10">
        <div ref={scroller} className="settings-tab-scroller no-scrollbar overflow-x-auto">
          <TabList
            aria-label={t(`settings.tabs.${section}`)}
            className="settings-tab-strip relative flex w-max gap-0.5 rounded-lg border border-line bg-sunken p-0.75 before:transition-[left,width] before:duration-260 before:ease-out reduced:before:transition-none"
          >
            {offered.map((tab) => {
              const tone = attention[tab];
              const label = labels[tab];
              return (
                <Tabs.Trigger
                  key={tab}
                  value={tab}
                  className="group/tab no-drag relative flex h-7.5 shrink-0 items-center gap-1.5 rounded-md px-3.5 font-medium text-body-sm text-muted transition-colors duration-150 hover:text-foreground data-[state=active]:text-white"
                >
                  {label && t(label)}
                  {tone && <AttentionDot tone={tone} className="group-data-[state=active]/tab:bg-white" />}
                </Tabs.Trigger>
              );
            })}
          </TabList>
        </div>
      </div>
      <Tabs.Content key={shown} ref={place.panel} value={shown} tabIndex={-1} className="animate-fade-in outline-none">
        {panels[shown]}
      </Tabs.Content>
    </Tabs.Root>
  );
}

/** Another tab begins where the eyes are: the page does not jump because the new one is shorter. */
function useReadingPlace(shown: string | undefined) {
  const home = useRef<HTMLDivElement>(null);
  const bar = useRef<HTMLDivElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const held = useRef<number | null>(null);

  const scroller = () => home.current?.closest('[data-settings-scroll]');

  useLayoutEffect(() => {
    const pane = scroller();
    const target = held.current;
    held.current = null;
    if (!pane || !panel.current || target === null) return;
    const missing = target + pane.clientHeight - pane.scrollHeight;
    if (missing > 0) panel.current.style.minHeight = `${panel.current.offsetHeight + missing}px`;
    pane.scrollTop = target;
  }, [shown]);

  return {
    home,
    bar,
    panel,
    /** Under a bar that is stuck to the top, the new tab is read from its start. */
    hold() {
      const pane = scroller();
      if (!pane || !home.current || !bar.current) return;
      const above = bar.current.getBoundingClientRect().top - home.current.getBoundingClientRect().top;
      held.current = pane.scrollTop - Math.max(0, above);
    },
  };
}
