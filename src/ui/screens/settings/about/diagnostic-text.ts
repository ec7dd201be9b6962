// The facts that the support team asks for first, as text to paste into a message. They name nobody.
import type { AppInfo } from '../../../../shared/app/app-info';
import type { DiagnosticsStatus } from '../../../../shared/app/diagnostics-status';
import type { HubConnection } from '../../../../shared/online/hub-status';

export type DiagnosticFacts = {
  info: AppInfo;
  connection: HubConnection;
  selectors: DiagnosticsStatus['selectors'];
};

/** In English whatever the page speaks: it is not the user who reads it. */
export function diagnosticText({ info, connection, selectors = {} }: DiagnosticFacts): string {
  const automation = Object.entries(selectors)
    .map(([name, version]) => `${name} ${version}`)
    .sort();
  return [
    `${info.name} ${info.version}${info.isPackaged ? '' : ' (development build)'}`,
    `host ${info.hostVersion} · chromium ${info.chrome}`,
    `${info.platform} ${info.arch} · ${info.locale}`,
    `hub: ${connection}`,
    `automation: ${automation.join(', ') || '-'}`,
  ].join('\n');
}
