// Without session transfer no sign-in comes or goes.
import type { Lang } from '../../../shared/base/language';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { TransferService } from './contract';

const UNAVAILABLE = {
  id: 'Transfer sesi belum tersedia di versi aplikasi ini.',
  en: 'Session transfer isn’t available in this version of the app yet.',
};

export const createTransferSubstitute = ({ lang }: { lang: () => Lang }): TransferService =>
  markSubstitute({
    ...refusalsOf('transfer', refuseWith(lang, UNAVAILABLE)),
    status: () => ({ available: false, reason: 'not_implemented', deviceKey: null, incomingCount: 0, outgoing: [] }),
    incoming: () => [],
    history: () => [],
    onChange: neverCalls,
    onProgress: neverCalls,
  });
