// A failure of sync or backup that the person reads.
import { CoreError } from '../../../shared/base/core-error';

export class SyncError extends CoreError {}
