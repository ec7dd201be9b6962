// Without backup nothing is written to a file or read from one.
import type { Lang } from '../../../../shared/base/language';
import { markSubstitute, refusalsOf } from '../../../base/substitutes/substitute';
import { refuseWith } from '../../../base/substitutes/unavailable';
import type { BackupService } from './contract';

export const createBackupSubstitute = ({ lang }: { lang: () => Lang }): BackupService =>
  markSubstitute(refusalsOf('backup', refuseWith(lang)));
