// What the content area shows of teams: their dashboard, and a greeting for somebody without services.
import { lazy } from 'react';

export const TeamPanelBar = lazy(async () => ({
  default: (await import('../../features/sharing/team/panel/panel-bar')).TeamPanelBar,
}));
export const TeamPanelStage = lazy(async () => ({
  default: (await import('../../features/sharing/team/panel/panel-stage')).TeamPanelStage,
}));
export const TeamWelcome = lazy(async () => ({
  default: (await import('../../features/sharing/team/welcome')).TeamWelcome,
}));
