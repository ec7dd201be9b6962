// What the main window's page asks of the application itself, and what it reports.

import type { AppInfo } from '../../../shared/app/app-info';
import type { SystemMetrics } from '../../../shared/app/system-metrics';
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { UiErrorReport } from '../../../shared/bridge/ui-error-report';
import { isHttpUrl } from '../../base/addresses/address-policy';
import { t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';

export type AppPartDeps = {
  info: AppInfo;
  hasTray: () => boolean;
  spellLanguages: () => readonly string[];
  /** Both ask the user first where something is unfinished. */
  quit: () => void;
  relaunch: () => void;
  openExternal: (address: string) => void;
  metrics: { sample(): SystemMetrics | Promise<SystemMetrics> };
  reportUiError: (report: UiErrorReport) => void;
  /** The picture on the taskbar button, which only the page can draw. */
  showBadge: (picture: string | null, unread: number) => void;
  noteShortcutRecording: (isRecording: boolean) => void;
  lang: () => Lang;
  timers: Pick<Timers, 'after'>;
};

export function appPart(deps: AppPartDeps): UiPartsOf<'app' | 'system'> {
  const { timers } = deps;
  return {
    app: {
      requests: {
        'app:info': () => ({ ...deps.info, hasTray: deps.hasTray(), spellLanguages: deps.spellLanguages() }),
        // The answer must leave before the page that waits for it is closed.
        'app:quit': () => void timers.after(0, deps.quit),
        'app:relaunch': () => void timers.after(0, deps.relaunch),
        'app:openExternal'(address) {
          if (!isHttpUrl(address)) throw new CoreError('external_url', t(deps.lang(), 'err.externalUrl'));
          deps.openExternal(address);
        },
      },
      notices: {
        'ui:logError': deps.reportUiError,
        'badge:overlay': deps.showBadge,
        'shortcut:recording': deps.noteShortcutRecording,
      },
    },
    system: { requests: { 'system:metrics': deps.metrics.sample } },
  };
}
