// The sidebar's measures for the current settings and window.
import { useMemo } from 'react';
import { useNarrowWindow } from '../kit/window-size';
import { useAppStore } from '../store/app-store';
import { sidebarMetrics } from './sidebar-metrics';

export function useSidebarMetrics() {
  const isNarrow = useNarrowWindow();
  const compact = useAppStore(({ settings }) => settings.sidebar.compact) || isNarrow;
  const { density, sidebarLabels: labels } = useAppStore(({ settings }) => settings.appearance);
  return useMemo(() => sidebarMetrics({ compact, density, labels }), [compact, density, labels]);
}
