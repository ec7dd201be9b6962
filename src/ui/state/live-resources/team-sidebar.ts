// Which teams' sections are folded in the sidebar. The page's storage remembers it.
import { createUiStore } from '../store/ui-store';

const STORAGE_KEY = 'hv.team.collapsed';
const MAX_COLLAPSED = 50;

function readCollapsed(): readonly string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    if (!Array.isArray(stored)) return [];
    return stored.filter((id) => typeof id === 'string').slice(0, MAX_COLLAPSED);
  } catch {
    return [];
  }
}

export const teamSidebarStore = createUiStore({ collapsed: readCollapsed() });

export function toggleTeamSection(teamId: string) {
  const { collapsed } = teamSidebarStore.getState();
  const next = collapsed.includes(teamId)
    ? collapsed.filter((id) => id !== teamId)
    : [...collapsed, teamId].slice(-MAX_COLLAPSED);
  teamSidebarStore.setState({ collapsed: next });
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(next));
  } catch {
    // Then it lasts as long as the page.
  }
}
