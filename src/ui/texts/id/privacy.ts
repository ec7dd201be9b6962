// The privacy section of the settings.
import { privacyLock, strength } from './privacy-lock';

export const privacy = {
  tabs: { lock: 'Kunci aplikasi', services: 'Kunci layanan', adblock: 'Iklan & pelacak', privacy: 'Privasi' },
  lock: privacyLock,
  strength,
  webrtc: {
    title: 'Perlindungan alamat IP',
    toggle: 'Cegah kebocoran IP lewat WebRTC',
    body: 'Hanya untuk layanan yang memakai proxy atau VPN. Panggilan bisa gagal tersambung.',
    info: 'Panggilan suara dan video (WebRTC) bisa membocorkan alamat IP asli Anda walau memakai proxy atau VPN. Opsi ini memaksa WebRTC lewat proxy.',
  },
  adblock: {
    enabled: 'Blokir iklan dan pelacak',
    enabledBody: 'Berlaku untuk layanan yang mengikuti pengaturan bawaan.',
    enabledInfo: 'Setiap layanan bisa diatur sendiri (Ikuti bawaan, Selalu aktif, atau Mati) di pengaturan layanannya.',
    trackers: 'Blokir juga pelacak',
    trackersBody: 'Skrip yang mengikuti aktivitas Anda di berbagai situs.',
    trackersInfo: 'Misalnya analitik dan piksel iklan. Hanya berlaku saat pemblokir aktif untuk layanan itu.',
    statsTitle: 'Diblokir sejak aplikasi dibuka',
    statsTotal: { one: '{count} permintaan', other: '{count} permintaan' },
    statsNone: 'Belum ada yang diblokir di sesi ini.',
    statsPerService: { one: '{count} diblokir', other: '{count} diblokir' },
    statsOthers: { one: '+{count} layanan lain', other: '+{count} layanan lain' },
    lists: 'Daftar filter EasyList, EasyPrivacy, dan ABPindo · versi {version}',
    listsNamed: 'Daftar filter: {names} · {rules} · versi {version}',
    rulesCount: { one: '{count} aturan', other: '{count} aturan' },
    listsMissing: 'Daftar filter belum dimuat, jadi pemblokir belum bekerja. Coba mulai ulang aplikasi.',
    safety:
      'Halaman utama dan alamat inti layanan (mis. web.whatsapp.com) tidak pernah diblokir, jadi layanan tetap berjalan normal.',
    modeDefault: 'Ikuti bawaan',
    modeOn: 'Selalu aktif',
    modeOff: 'Mati',
  },
};
