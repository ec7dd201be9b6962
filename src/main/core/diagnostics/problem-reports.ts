// Gives the user what the support needs, as files on this computer. Nothing of it is sent.
import { mkdir } from 'node:fs/promises';
import type { Shell } from '../../../host/api';
import { CoreError } from '../../../shared/base/core-error';
import { errName } from '../../../shared/base/error-name';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import { diagnosticsText } from './diagnostics-texts';
import { writeReport } from './report-folder';

export type ProblemReportsDeps = {
  shell: Pick<Shell, 'openPath'>;
  logsFolder: string;
  /** Throws where the system names none. */
  documentsDir: () => string;
  crashDumpsDir: () => string | null;
  mayDumpsHoldChat: () => boolean;
  /** The content of `info.json`. */
  describe: (at: Date) => object;
  lang: () => Lang;
  /** The time of day. */
  now: () => number;
  log: Logger;
};
export type ExportOptions = {
  includeMinidumps: boolean;
  /** The consent to share what they may hold of the chat. */
  includeChatMinidumps?: boolean;
};

export function createProblemReports(deps: ProblemReportsDeps) {
  const { shell, logsFolder, documentsDir, crashDumpsDir, mayDumpsHoldChat, describe, lang, now, log } = deps;
  let isExporting = false;

  const failure = (code: string, text: Parameters<typeof diagnosticsText>[1]) =>
    new CoreError(code, diagnosticsText(lang(), text));

  function includesDumps({ includeMinidumps, includeChatMinidumps = false }: ExportOptions): boolean {
    const isAllowed = includeChatMinidumps || !mayDumpsHoldChat();
    if (includeMinidumps && !isAllowed) {
      log.info('minidump tidak disertakan: persetujuan isi pesan chat tidak dicentang');
    }
    return includeMinidumps && isAllowed;
  }

  async function open(folder: string) {
    const problem = await shell.openPath(folder);
    if (problem !== '') throw new Error(problem);
  }

  return Object.freeze({
    async exportReport(options: ExportOptions): Promise<{ dir: string }> {
      if (isExporting) throw failure('not_ready', 'exportBusy');
      isExporting = true;
      try {
        const at = new Date(now());
        const { folder, logCount, dumpCount } = await writeReport({
          documentsDir: documentsDir(),
          logsFolder,
          crashDumpsDir: includesDumps(options) ? crashDumpsDir() : null,
          name: diagnosticsText(lang(), 'folderPrefix'),
          at,
          info: describe(at),
        });
        log.info('laporan masalah diekspor', { logs: logCount, dumps: dumpCount });
        open(folder).catch((err) => log.warn('folder laporan tidak bisa dibuka otomatis', { name: errName(err) }));
        return { dir: folder };
      } catch (err) {
        log.warn('ekspor laporan masalah gagal', { name: errName(err) });
        throw failure('storage_failed', 'exportFailed');
      } finally {
        isExporting = false;
      }
    },

    async openLogs(): Promise<void> {
      try {
        await mkdir(logsFolder, { recursive: true });
        await open(logsFolder);
      } catch (err) {
        log.warn('folder log tidak bisa dibuka', { name: errName(err) });
        throw failure('not_found', 'logsFailed');
      }
    },
  });
}
