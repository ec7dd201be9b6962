// The words of the desktop's notices about live view.
import type { Lang } from '../../../../shared/base/language';
import type { LiveViewViewer } from '../../../../shared/sharing/live-view-status';
import type { LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import { createLookup } from '../../../base/texts/text-lookup';

/**
 * Words in braces are filled in by name, so they must be the same in both languages. The notifier
 * puts some keys together from parts: 'startBody' with 'Member' and 'Click' added as needed, and
 * 'pinLocked' or 'pinAbuse' followed by 'Title' or 'Body'. Renaming one of these means changing
 * the notifier too. The count and the minutes in the lock notice are plain text, not taken from
 * LIVE_VIEW_LIMITS, so a change of the limits must be repeated here.
 */
export const liveViewText = createLookup({
  startTitle: { id: 'Tampilan Langsung dimulai', en: 'Live View started' },
  startBody: {
    id: '{service} dilihat dari {viewer}. Bukan Anda? Akhiri.',
    en: '{service} is being viewed from {viewer}. Not you? End it.',
  },
  startBodyClick: {
    id: '{service} dilihat dari {viewer}. Bukan Anda? Klik untuk membuka aplikasi lalu akhiri.',
    en: '{service} is being viewed from {viewer}. Not you? Click to open the app and end it.',
  },
  startBodyMember: {
    id: '{service} dilihat oleh {member} (anggota tim) dari {viewer}. Bukan yang Anda izinkan? Akhiri.',
    en: '{service} is being viewed by {member} (team member) from {viewer}. Not someone you allowed? End it.',
  },
  startBodyMemberClick: {
    id: '{service} dilihat oleh {member} (anggota tim) dari {viewer}. Bukan yang Anda izinkan? Klik untuk membuka aplikasi lalu akhiri.',
    en: '{service} is being viewed by {member} (team member) from {viewer}. Not someone you allowed? Click to open the app and end it.',
  },
  memberUnknown: { id: 'Anggota tim', en: 'Team member' },
  endAction: { id: 'Akhiri', en: 'End' },
  endTitle: { id: 'Tampilan Langsung selesai', en: 'Live View ended' },
  endBody: { id: '{duration} · {reason}', en: '{duration} · {reason}' },
  pinLockedTitle: { id: 'PIN Tampilan Langsung salah 5 kali', en: 'Wrong Live View PIN 5 times' },
  pinLockedBody: { id: 'Tampilan Langsung dikunci 15 menit.', en: 'Live View is locked for 15 minutes.' },
  pinAbuseTitle: { id: 'Tampilan Langsung dimatikan', en: 'Live View turned off' },
  pinAbuseBody: {
    id: 'PIN salah terlalu sering. Nyalakan lagi dengan PIN baru di Pengaturan › Tampilan Langsung.',
    en: 'Too many wrong PINs. Turn it on again with a new PIN in Settings › Live View.',
  },
  viewerUnknown: { id: 'browser tidak dikenal', en: 'an unknown browser' },
  durSeconds: { id: '{s} dtk', en: '{s}s' },
  durMinutes: { id: '{m} mnt', en: '{m} min' },
  durHours: { id: '{h} j {m} mnt', en: '{h} h {m} min' },
  close: { id: 'Tutup', en: 'Close' },
});

/**
 * The Record type makes the compiler ask for a text in each language for each end reason, so a new
 * reason cannot be added without its words. They are fragments rather than sentences because
 * endBody sets them behind the duration, as in "3 min · closed in the browser".
 */
export const liveViewReasonText = createLookup<Record<LiveViewEndReason, Record<Lang, string>>>({
  viewer_left: { id: 'ditutup di browser', en: 'closed in the browser' },
  ended_from_web: { id: 'diakhiri dari dasbor', en: 'ended from the dashboard' },
  user_stopped: { id: 'diakhiri di PC ini', en: 'ended on this PC' },
  replaced: { id: 'diambil alih browser lain', en: 'taken over by another browser' },
  session_revoked: { id: 'sesi dasbor berakhir', en: 'dashboard session ended' },
  browser_revoked: { id: 'browser dicabut', en: 'browser revoked' },
  account_inactive: { id: 'akun tidak aktif', en: 'account inactive' },
  live_view_disabled: { id: 'Tampilan Langsung dimatikan', en: 'Live View turned off' },
  permission_revoked: { id: 'izin layanan dicabut', en: 'service permission revoked' },
  service_removed: { id: 'layanan dihapus atau dinonaktifkan', en: 'service removed or disabled' },
  expired: { id: 'batas waktu sesi habis', en: 'session time limit reached' },
  idle: { id: 'tidak ada aktivitas', en: 'no activity' },
  viewer_hidden: { id: 'tab browser tersembunyi terlalu lama', en: 'browser tab hidden too long' },
  lease_expired: { id: 'sambungan ke server terputus', en: 'lost connection to the server' },
  pin_locked: { id: 'PIN salah terlalu sering', en: 'too many wrong PINs' },
  pin_timeout: { id: 'PIN tidak dimasukkan', en: 'PIN not entered' },
  connect_timeout: { id: 'gagal tersambung', en: 'could not connect' },
  desktop_restarted: { id: 'aplikasi dibuka ulang', en: 'app restarted' },
  desktop_offline: { id: 'PC offline', en: 'PC offline' },
  admin_disabled: { id: 'dimatikan sementara oleh Halvana', en: 'temporarily disabled by Halvana' },
  transfer_in_progress: { id: 'layanan sedang dipindahkan', en: 'service is being transferred' },
  update_required: { id: 'aplikasi perlu diperbarui', en: 'app needs an update' },
  update_installing: { id: 'pembaruan sedang dipasang', en: 'update is being installed' },
  app_quit: { id: 'aplikasi ditutup', en: 'app closed' },
  signed_out: { id: 'keluar dari akun', en: 'signed out' },
  input_flood: { id: 'terlalu banyak input', en: 'too much input' },
  server_restarted: { id: 'server dimulai ulang', en: 'server restarted' },
  access_revoked: { id: 'akses anggota tim dicabut', en: 'team member access revoked' },
  error: { id: 'terjadi galat', en: 'an error occurred' },
});

/**
 * Joins what is known of the browser, its system and its country, and leaves out the rest.
 */
export function viewerLabel(lang: Lang, { uaFamily, os, country }: LiveViewViewer): string {
  // The country code becomes a name in the reader's language: 'ID' gives "Indonesia" in English.
  // The test in front keeps a missing or empty code away from of(), which throws a RangeError for
  // a malformed one.
  const region = country && new Intl.DisplayNames(lang, { type: 'region' }).of(country);
  // With no part known, join gives an empty string, and the words for an unknown browser take its
  // place.
  return [uaFamily, os, region].filter(Boolean).join(' · ') || liveViewText(lang, 'viewerUnknown');
}

/**
 * Shows one unit below an hour and two from there on, dropping what is left over: 119 seconds read
 * as "1 min".
 */
export function durationText(lang: Lang, durationMs: number): string {
  // Rounding comes before the split into units, so "60s" cannot appear: 59,600 ms become 60
  // seconds and then "1 min". A negative duration counts as zero.
  const s = Math.max(0, Math.round(durationMs / 1_000));
  const m = Math.floor(s / 60);
  if (m === 0) return liveViewText(lang, 'durSeconds', { s });
  // 7,500,000 ms are 7,500 seconds or 125 minutes, shown as "2 h 5 min". A full hour keeps its
  // zero: "1 h 0 min".
  return m < 60
    ? liveViewText(lang, 'durMinutes', { m })
    : liveViewText(lang, 'durHours', { h: Math.floor(m / 60), m: m % 60 });
}
