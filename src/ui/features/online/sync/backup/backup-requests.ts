// What the page asks of backup. None of these fails: a failure is part of the answer.
import type { BackupExportOptions, BackupImportOptions } from '../../../../../shared/online/backup';
import { settleAction } from '../../../../logic/actions/settle-action';
import { getBridge } from '../../../../state/bridge/bridge';

export const exportBackup = (options: BackupExportOptions) =>
  settleAction(() => getBridge().invoke('backup:export', options));
export const inspectBackup = () => settleAction(() => getBridge().invoke('backup:inspect', null));
export const unlockBackup = (token: string, passphrase: string) =>
  settleAction(() => getBridge().invoke('backup:unlock', token, passphrase));
export const importBackup = (token: string, options: BackupImportOptions) =>
  settleAction(() => getBridge().invoke('backup:import', token, options));
