// The overview of the services of the active workspace, or of all.
import { Pencil, Plus, Search } from 'lucide-react';
import type { Workspace } from '../../../shared/services/workspace';
import { Button } from '../../kit/controls/button';
import { KeyCaps } from '../../kit/controls/key-caps';
import { WorkspaceAvatar } from '../../kit/icons/workspace-avatar';
import { activateWorkspace } from '../../logic/actions/workspaces';
import { openAddService, openPalette, openWorkspaceEditor } from '../../logic/dialogs/dialog-store';
import { shortcutKeys } from '../../logic/keyboard/key-labels';
import { useAppStore } from '../../state/store/app-store';
import { selectActiveWorkspace, selectWorkspaceServices } from '../../state/store/selectors';
import { useNow } from '../../texts/clocks';
import { formatLongDate } from '../../texts/time-format';
import { partOfDay } from '../../texts/time-of-day';
import { useTranslator } from '../../texts/ui-translator';
import { AiControlCard } from './ai-control-card';
import { AttentionList } from './attention-list';
import { RiseIn } from './home-blocks';
import { RecentActivitySection } from './recent-activity-section';
import { ServicesCard } from './services-card';
import { ServicesSection } from './services-section';
import { UnreadCard } from './unread-card';
import { WorkspacesSection } from './workspaces-section';

/**
 * Lays out the home screen for the active workspace, or for all services when none is active. The
 * header and recent activity are there in each case; between them come either the cards, the
 * attention list and the service sections, or an invitation to fill an empty workspace. The blocks
 * read their own data from the store, and just the workspace is handed down to some of them. The
 * rising index gives the order in which they appear, so a new block has to fit into that sequence.
 */
export function HomeDashboard() {
  // Undefined stands for the view of all services, which also brings in the section with the
  // workspaces.
  const workspace = useAppStore(selectActiveWorkspace);
  // Reduced to a boolean inside the selector, so the screen does not render again whenever the
  // list changes. It leads to the empty state only together with a workspace; with no services at
  // all the cards still show.
  const isEmpty = useAppStore((state) => selectWorkspaceServices(state).length === 0);
  return (
    <div className="mx-auto w-full max-w-[1080px] px-6 py-8 min-[2200px]:max-w-[1280px] min-[3000px]:max-w-[1520px]">
      <RiseIn index={0}>
        <Header workspace={workspace} />
      </RiseIn>
      {workspace && isEmpty ? (
        <RiseIn index={1}>
          <WorkspaceEmptyState workspace={workspace} />
        </RiseIn>
      ) : (
        <>
          <div className="mt-7 grid gap-3 sm:grid-cols-2 min-[940px]:grid-cols-[1.25fr_1fr_1.25fr]">
            <RiseIn index={1} className="grid sm:max-[939px]:col-span-2">
              <UnreadCard />
            </RiseIn>
            <RiseIn index={2} className="grid">
              <ServicesCard />
            </RiseIn>
            <RiseIn index={3} className="grid">
              <AiControlCard />
            </RiseIn>
          </div>
          <RiseIn index={4}>
            <AttentionList />
            {!workspace && <WorkspacesSection />}
            <ServicesSection workspace={workspace} />
          </RiseIn>
        </>
      )}
      <RiseIn index={5}>
        <RecentActivitySection />
      </RiseIn>
    </div>
  );
}

/**
 * For dates in languages that write weekdays small: 'senin' becomes 'Senin'. An empty text stays
 * empty.
 */
const withCapital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/**
 * Greets by the time of day and offers search and adding a service. Date and greeting come from
 * the same moment, so they cannot disagree around midnight, and the hour is that of the local time
 * zone.
 */
function Header({ workspace }: { workspace: Workspace | undefined }) {
  const { t, lang } = useTranslator();
  const now = useNow(60_000);
  // The platform decides how the shortcut is written. The store hook sits inside the argument list
  // but still runs on each render, as hooks must.
  const keys = shortcutKeys(
    'palette',
    useAppStore((state) => state.appInfo.platform),
  );
  // The add button calls openAddService through an arrow function, which keeps the click event
  // from arriving as its argument.
  return (
    <header className="flex flex-wrap items-end justify-between gap-x-6 gap-y-4">
      <div className="min-w-0">
        <p className="text-body-sm text-muted">{withCapital(formatLongDate(now, lang))}</p>
        <h2 className="font-semibold text-display">{t(`home.greeting.${partOfDay(new Date(now).getHours())}`)}</h2>
        {workspace && <DashboardWorkspaceChip workspace={workspace} />}
      </div>
      <div className="flex items-center gap-2">
        <Button variant="ghost" aria-label={t('titlebar.search')} onClick={openPalette}>
          <Search aria-hidden />
          <KeyCaps keys={keys} />
        </Button>
        <Button variant="primary" onClick={() => openAddService()}>
          <Plus aria-hidden />
          {t('home.addService')}
        </Button>
      </div>
    </header>
  );
}

/**
 * Names the active workspace, with a way to edit it and a way out. Activating null leaves the
 * workspace, after which the header gets none and the chip disappears.
 */
function DashboardWorkspaceChip({ workspace }: { workspace: Workspace }) {
  const { t } = useTranslator();
  return (
    <div className="mt-3 inline-flex max-w-full items-center gap-2 rounded-full border border-line bg-surface py-1 pr-1.5 pl-1.5 shadow-low">
      <WorkspaceAvatar workspace={workspace} size={22} active />
      <span className="truncate font-medium text-body-sm">{workspace.name}</span>
      <Button
        variant="ghost"
        size="icon-xs"
        className="rounded-full"
        aria-label={t('workspaces.edit')}
        title={t('workspaces.edit')}
        onClick={() => openWorkspaceEditor(workspace.id)}
      >
        <Pencil aria-hidden />
      </Button>
      <Button variant="ghost" size="xs" className="h-6 rounded-full" onClick={() => void activateWorkspace(null)}>
        {t('home.allServices')}
      </Button>
    </div>
  );
}

/**
 * Takes the place of the cards and sections that would have nothing to show. It offers two ways
 * on: add a service, or leave the workspace and see all of them.
 */
function WorkspaceEmptyState({ workspace }: { workspace: Workspace }) {
  const { t } = useTranslator();
  return (
    <section className="mt-7 flex flex-col items-center rounded-xl border border-line-strong border-dashed px-6 py-12 text-center">
      <WorkspaceAvatar workspace={workspace} size={56} active />
      <h3 className="mt-4 font-semibold text-title">{t('workspaces.emptyTitle')}</h3>
      <p className="mt-1.5 max-w-md text-body text-muted">{t('workspaces.emptyBody')}</p>
      <div className="mt-5 flex flex-wrap justify-center gap-2">
        <Button variant="primary" onClick={() => openAddService()}>
          <Plus aria-hidden />
          {t('workspaces.emptyAdd')}
        </Button>
        <Button onClick={() => void activateWorkspace(null)}>{t('workspaces.emptyShowAll')}</Button>
      </div>
    </section>
  );
}
