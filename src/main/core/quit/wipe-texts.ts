// Tells the person what a wipe has left on this computer.
import type { Lang } from '../../../shared/base/language';
import { createLookup } from '../../base/texts/text-lookup';

const PARTS = {
  chat: { id: 'HV Chat', en: 'HV Chat' },
  services: { id: 'layanan', en: 'services' },
  signIns: { id: 'riwayat masuk layanan', en: 'the sign-in history of services' },
  workspaces: { id: 'workspace', en: 'workspaces' },
  downloads: { id: 'daftar unduhan', en: 'the list of downloads' },
  network: { id: 'profil jaringan', en: 'network profiles' },
  activity: { id: 'aktivitas AI dan dasbor', en: 'the activity of AI and dashboard' },
  commands: { id: 'perintah dari AI dan dasbor', en: 'the commands of AI and dashboard' },
  sync: { id: 'sinkronisasi', en: 'sync' },
  transfer: { id: 'transfer sesi', en: 'session transfers' },
  liveView: { id: 'riwayat Tampilan Langsung', en: 'the history of Live View' },
  diagnostics: { id: 'laporan teknis', en: 'technical reports' },
  sendGuard: { id: 'catatan pengiriman otomatis', en: 'the records of automated sending' },
  team: { id: 'akses tim', en: 'team access' },
  lock: { id: 'kunci aplikasi', en: 'the app lock' },
  others: { id: 'lainnya', en: 'others' },
};
const wipeText = createLookup({
  ...PARTS,
  incomplete: {
    id: 'Sebagian data di PC ini belum terhapus: {left}. Coba lagi; bila tetap gagal, mulai ulang aplikasi.',
    en: 'Some data on this PC could not be removed: {left}. Try again; if it keeps failing, restart the app.',
  },
});

/** `left` names features, and the core's own parts. */
export function incompleteWipeText(lang: Lang, left: readonly string[]): string {
  const isPart = (name: string): name is keyof typeof PARTS => Object.hasOwn(PARTS, name);
  const names = new Set(left.map((name) => wipeText(lang, isPart(name) ? name : 'others')));
  return wipeText(lang, 'incomplete', { left: [...names].join(', ') });
}
