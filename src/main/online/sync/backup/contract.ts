// What the rest of the application may ask of backup.
import type { Answering } from '../../../base/ui-parts/requests-from';

export type BackupService = Answering<'backup'>;
