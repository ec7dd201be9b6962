// The words with which a missing feature refuses.
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import { createLookup } from '../../base/texts/text-lookup';

const unavailableText = createLookup({
  feature: {
    id: 'Fitur ini belum tersedia di versi aplikasi ini.',
    en: 'This feature is not available in this version of the app.',
  },
  sendGuard: {
    id: 'Pagar kirim belum tersedia di versi aplikasi ini.',
    en: 'The send guard is not available in this version of the app.',
  },
  liveView: {
    id: 'Tampilan Langsung belum tersedia di versi aplikasi ini.',
    en: 'Live View is not available in this version of the app.',
  },
  calls: {
    id: 'Notifikasi panggilan belum tersedia di versi aplikasi ini.',
    en: 'Call notifications are not available in this version of the app.',
  },
  team: {
    id: 'Akses Tim belum tersedia di versi aplikasi ini.',
    en: 'Team Access is not available in this version of the app.',
  },
  transfer: {
    id: 'Transfer sesi belum tersedia di versi aplikasi ini.',
    en: 'Session transfer isn’t available in this version of the app yet.',
  },
  diagnostics: {
    id: 'Laporan teknis belum tersedia di versi aplikasi ini.',
    en: 'Technical reports are not available in this version of the app.',
  },
});

export const refuseWith = (lang: () => Lang, feature: Parameters<typeof unavailableText>[1]) => (): Promise<never> =>
  Promise.reject(new CoreError('not_implemented', unavailableText(lang(), feature)));
