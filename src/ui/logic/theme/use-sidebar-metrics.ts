// The sidebar's measures for the current settings and window.
import { useMemo } from 'react';
import { useAppStore } from '../../state/store/app-store';
import { sidebarMetrics } from './sidebar-metrics';
import { useNarrowWindow } from './window-size';

export function useSidebarMetrics() {
  const isNarrow = useNarrowWindow();
  const compact = useAppStore(({ settings }) => settings.sidebar.compact) || isNarrow;
  const { density, sidebarLabels: labels } = useAppStore(({ settings }) => settings.appearance);
  return useMemo(() => sidebarMetrics({ compact, density, labels }), [compact, density, labels]);
}
