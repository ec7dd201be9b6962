// What is new in each release, in the order in which it is shown. Each release adds its own entry.
import type { Lang } from '../../../../shared/base/language';

const MOST_LINES = 6;

const RELEASE_NOTES: Readonly<Record<string, Readonly<Record<Lang, readonly string[]>>>> = {
  '0.5.6': {
    id: [
      'Pembaruan otomatis: versi baru diunduh di latar belakang dan dipasang saat Anda memulai ulang, keluar, atau saat PC tidak dipakai.',
      'Setiap rilis ditandatangani. Berkas yang tanda tangannya tidak sah ditolak, dan aplikasi tetap di versi yang sekarang.',
      'Anda bisa ikut uji beta di Pengaturan › Pembaruan untuk mencoba versi baru lebih awal.',
      'Batas yang diketahui: pembaruan otomatis baru tersedia untuk AppImage di Linux.',
    ],
    en: [
      'Automatic updates: new versions download in the background and install when you restart, quit, or leave the PC unused.',
      'Every release is signed. A file whose signature is not valid is refused, and the app stays on its current version.',
      'You can join the beta in Settings › Updates to try new versions early.',
      'Known limit: automatic updates are only available for the AppImage on Linux so far.',
    ],
  },
};

/** A trial version has the notes of the release that it leads to. Empty: there are none. */
export function releaseNotesFor(version: string | null | undefined, lang: Lang): readonly string[] {
  const release = (version ?? '').trim().replace(/^(\d+\.\d+\.\d+)-[\w.-]+$/, '$1');
  const notes = Object.hasOwn(RELEASE_NOTES, release) ? RELEASE_NOTES[release] : undefined;
  return notes?.[lang].slice(0, MOST_LINES) ?? [];
}
