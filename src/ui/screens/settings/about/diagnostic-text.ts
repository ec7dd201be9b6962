// The facts that the support team asks for first, as text to paste into a message. They name nobody.
import type { AppInfo } from '../../../../shared/app/app-info';
import type { DiagnosticsStatus } from '../../../../shared/app/diagnostics-status';
import type { HubConnection } from '../../../../shared/online/hub-status';

export type DiagnosticFacts = {
  info: Pick<AppInfo, 'name' | 'version' | 'isPackaged' | 'hostVersion' | 'chrome' | 'platform' | 'arch' | 'locale'>;
  connection: HubConnection;
  listsVersion: string | null | undefined;
  selectors: DiagnosticsStatus['selectors'];
};

// These come from the server; anything else could add lines of its own to the text.
const AUTOMATION_NAME = /^[a-z0-9][a-z0-9._-]{0,63}$/;
const AUTOMATION_VERSION = /^[0-9A-Za-z][0-9A-Za-z._-]{0,31}$/;

/** In English whatever the page speaks: it is not the user who reads it. */
export function diagnosticText({ info, connection, listsVersion, selectors = {} }: DiagnosticFacts): string {
  const automation = Object.entries(selectors)
    .filter(([name, version]) => AUTOMATION_NAME.test(name) && AUTOMATION_VERSION.test(version))
    .map(([name, version]) => `${name} ${version}`)
    .sort();
  return [
    `${info.name} ${info.version}${info.isPackaged ? '' : ' (development build)'}`,
    `Host ${info.hostVersion} · Chromium ${info.chrome}`,
    `${info.platform} ${info.arch} · ${info.locale}`,
    `hub: ${connection}`,
    `filters: ${listsVersion ?? '-'}`,
    `automation: ${automation.join(', ') || '-'}`,
  ].join('\n');
}
