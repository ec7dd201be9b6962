// What is new in each release, in the order in which it is shown. Each release adds its own entry.
import type { Lang } from '../../../../shared/base/language';

const MOST_LINES = 6;

const RELEASE_NOTES: Readonly<Record<string, Readonly<Record<Lang, readonly string[]>>>> = {
  '0.5.6': {
    id: [
      'Semua web chat dan layanan kerja Anda dalam satu jendela. Setiap layanan punya login sendiri, menunjukkan pesan yang belum dibaca, dan tidur saat tidak dibutuhkan.',
      'Asisten AI pilihan Anda bisa membaca dan membalas chat, hanya di layanan yang Anda izinkan: di pengaturan layanan, bagian AI.',
      'HV Chat: mengobrol dengan orang-orang Anda sendiri. Hanya peserta percakapan yang bisa membacanya.',
      'Terlindung dari mata orang lain: kunci jendela atau satu layanan dengan PIN, atau sembunyikan semuanya di balik Layar Privasi. Layanan bisa lewat proxy atau VPN Anda sendiri.',
      'Dasbor web menampilkan chat Anda di browser, Live View menampilkan layanan apa adanya, dan tim bisa ikut membalas. Anda yang mengizinkannya, di Pengaturan › Akun.',
      'Versi baru datang sendiri, dan hanya yang bertanda tangan sah yang dipasang (Pengaturan › Pembaruan). Batas yang diketahui: sejauh ini hanya untuk Linux.',
    ],
    en: [
      "All your web chats and work services in one window. Each service keeps its own sign-in, shows its unread messages, and sleeps when you don't need it.",
      "An AI assistant of your choice can read and answer chats, only in the services where you allow it: in the service's settings, under AI.",
      'HV Chat: talk to your own people. Only those in a conversation can read it.',
      'Hidden from onlookers: lock the window or a single service with a PIN, or hide everything behind the Privacy Screen. Services can use a proxy or VPN of your own.',
      'The web dashboard shows your chats in the browser, Live View shows a service as it is, and a team can help to answer. You allow it in Settings › Account.',
      'New versions come by themselves, and only those with a valid signature are installed (Settings › Updates). Known limit: so far there is a version for Linux only.',
    ],
  },
};

/** A trial version has the notes of the release that it leads to. Empty: there are none. */
export function releaseNotesFor(version: string | null | undefined, lang: Lang): readonly string[] {
  const release = (version ?? '').trim().replace(/^(\d+\.\d+\.\d+)-[\w.-]+$/, '$1');
  const notes = Object.hasOwn(RELEASE_NOTES, release) ? RELEASE_NOTES[release] : undefined;
  return notes?.[lang].slice(0, MOST_LINES) ?? [];
}
