// What the updater tells people, in the window and in the desktop's notices.
import type { Lang } from '../../../../shared/base/language';
import { rejectionOffersDownloads, type UpdateRejectReason } from '../../../../shared/online/release-manifest';
import { createLookup } from '../../../base/texts/text-lookup';
import type { UpdateFailure } from './update-failures';

/**
 * Each entry has an Indonesian and an English text, and both must use the same placeholders in
 * braces. The first seven keys are the kinds of `UpdateFailure`, which `updateErrorMessage` looks
 * up directly, so renaming one here breaks that lookup.
 */
const text = createLookup({
  offline: {
    id: 'Server pembaruan di {server} tidak menjawab. Aplikasi akan mencoba lagi nanti.',
    en: "The update server at {server} doesn't answer. The app will try again later.",
  },
  server: {
    id: 'Server pembaruan sedang bermasalah. Coba lagi nanti.',
    en: 'The update server is having problems. Please try again later.',
  },
  checksum: {
    id: 'Berkas pembaruan rusak saat diunduh dan sudah dibuang. Silakan periksa pembaruan lagi.',
    en: 'The downloaded update was corrupted and has been discarded. Please check for updates again.',
  },
  'disk-full': {
    id: 'Ruang disk tidak cukup untuk mengunduh pembaruan. Kosongkan sebagian ruang lalu coba lagi.',
    en: 'Not enough disk space to download the update. Free up some space and try again.',
  },
  permission: {
    id: 'Aplikasi tidak punya izin menulis di foldernya sendiri, jadi pembaruan tidak bisa dipasang. Pindahkan aplikasi ke folder milik Anda.',
    en: "The app can't write to its own folder, so the update can't be installed. Move the app to a folder you own.",
  },
  signature: {
    id: 'Pembaruan ditolak karena tanda tangan rilis tidak sah. {tail}',
    en: 'The update was rejected because its release signature is invalid. {tail}',
  },
  unknown: { id: 'Pembaruan gagal. Coba lagi nanti.', en: 'The update failed. Please try again later.' },
  rejected: {
    id: 'Pembaruan {version} ditolak karena tanda tangan rilis tidak sah. {tail}',
    en: 'Update {version} was rejected because its release signature is invalid. {tail}',
  },
  rejectedUnnamed: {
    id: 'Pembaruan ditolak karena tanda tangan rilis tidak sah. {tail}',
    en: 'The update was rejected because its release signature is invalid. {tail}',
  },
  cannotStart: {
    id: 'Pembaruan {version} tidak dapat berjalan di komputer ini. Anda tetap memakai versi ini, dan pembaruan berikutnya datang sendiri.',
    en: "Update {version} can't start on this computer. You keep this version, and the next update comes by itself.",
  },
  safeTail: {
    id: 'Aplikasi tetap aman dan akan mencoba lagi otomatis. Jangan pasang berkas pembaruan dari sumber lain; hubungi dukungan bila berulang.',
    en: "The app is still safe and will try again automatically. Don't install update files from other sources; contact support if this keeps happening.",
  },
  downloadTail: {
    id: 'Aplikasi tetap aman dipakai. Bila berulang, unduh ulang dari {page}.',
    en: 'The app is still safe to use. If this keeps happening, download it again from {page}.',
  },

  restart: { id: 'Mulai ulang sekarang', en: 'Restart now' },
  later: { id: 'Nanti', en: 'Later' },
  readyTitle: { id: 'Pembaruan siap dipasang', en: 'Update ready to install' },
  reminderTitle: { id: 'Pengingat: pembaruan siap dipasang', en: 'Reminder: update ready to install' },
  readyBody: {
    id: 'Halvana {version} sudah diunduh. Mulai ulang untuk memasangnya; layanan dan login tetap ada.',
    en: 'Halvana {version} has been downloaded. Restart to install it; your services and logins stay.',
  },
  clickBody: {
    id: 'Halvana {version} sudah diunduh. Klik untuk membuka Pembaruan dan memulai ulang.',
    en: 'Halvana {version} has been downloaded. Click to open Updates and restart.',
  },
  genericTitle: { id: 'Pembaruan tersedia', en: 'Update available' },
  genericBody: { id: 'Versi baru siap dipasang.', en: 'A new version is ready to install.' },
  installedTitle: { id: 'Halvana diperbarui', en: 'Halvana updated' },
  installedBody: {
    id: 'Sekarang versi {version}. Dipasang saat PC tidak dipakai.',
    en: 'Now on version {version}. Installed while your PC was not in use.',
  },
});

/**
 * `tail` and `server` are passed for every kind, though only some texts have a place for them:
 * "offline" names the server, and "signature" ends with the tail. The tail here is the one that
 * warns against files from other sources, not the one that offers a download.
 */
export const updateErrorMessage = (failure: UpdateFailure, lang: Lang, server: string): string =>
  text(lang, failure, { tail: text(lang, 'safeTail'), server });

/** `downloadPage` without its scheme. A fresh download is offered only where it helps. */
export function rejectionMessage(
  { version, reason }: { version: string; reason: UpdateRejectReason },
  lang: Lang,
  downloadPage: string,
): string {
  // Comes first because such an update was not refused for its signature, which is what the texts
  // below speak of.
  if (reason === 'cannot_start') return text(lang, 'cannotStart', { version });
  // The tail is put together first and then set into the sentence as a value. It either names the
  // download page or warns against files from elsewhere, never both.
  const tail = rejectionOffersDownloads(reason)
    ? text(lang, 'downloadTail', { page: downloadPage })
    : text(lang, 'safeTail');
  // The version of a refused release may be any text, so it is shown only if it is 1 to 64
  // letters, digits, dots, pluses or hyphens. "1.5.0-beta.1" is named; a version with a space or
  // an angle bracket gets the sentence without a name.
  const isPlain = /^[A-Za-z0-9.+-]{1,64}$/.test(version);
  return text(lang, isPlain ? 'rejected' : 'rejectedUnnamed', { version, tail });
}

/**
 * How a notice is to look. `isGeneric` outranks the other two, which otherwise act separately: one
 * picks the title, the other the body.
 */
export type NoticeLook = {
  /** Nobody who looks over the shoulder may read more. */
  isGeneric: boolean;
  /**
   * Changes the title only; the body is the same as the first time.
   */
  isReminder: boolean;
  /** Where notices have no buttons. */
  isClickOnly: boolean;
};

/**
 * Returns title, body and button labels, and shows nothing itself.
 */
export function osUpdateNoticeText(version: string, lang: Lang, { isGeneric, isReminder, isClickOnly }: NoticeLook) {
  // The order is fixed, restart first and then later, so a caller can tell by the index which one
  // was pressed. The labels are returned for every look, also where `isClickOnly` says there are
  // no buttons.
  const buttons = [text(lang, 'restart'), text(lang, 'later')] as const;
  // Leaves before the version is put into any text. A generic reminder therefore reads just like
  // the first generic notice.
  if (isGeneric) return { title: text(lang, 'genericTitle'), body: text(lang, 'genericBody'), buttons };
  const title = text(lang, isReminder ? 'reminderTitle' : 'readyTitle');
  // A reminder for 1.4.0 without buttons gets the title "Reminder: update ready to install" and
  // the body that asks for a click. With buttons the title stays, and the body says to restart.
  return { title, body: text(lang, isClickOnly ? 'clickBody' : 'readyBody', { version }), buttons };
}

/** After an installation that nobody saw. */
export const osUpdatedNoticeText = (version: string, lang: Lang) => ({
  title: text(lang, 'installedTitle'),
  body: text(lang, 'installedBody', { version }),
});
