// What the core says about the application itself: failures, the lock, the global shortcut, quitting.
import type { TextTable } from './text-lookup';

export const appTexts = {
  'fatal.title': { id: 'Halvana tidak bisa dibuka', en: 'Halvana could not start' },
  'fatal.body': {
    id: 'Terjadi kesalahan saat memulai aplikasi. Coba buka ulang. Bila terus terjadi, kirimkan berkas log di {logs} ke tim dukungan.',
    en: 'Something went wrong while starting the app. Please try again. If it keeps happening, send the log files in {logs} to support.',
  },
  'fatal.noWindow': {
    id: 'Peramban tidak membuka jendela Halvana. Coba buka ulang. Bila perusahaan atau sekolah mengelola komputer ini, aturan mereka untuk peramban bisa melarangnya. Administrator harus mengizinkan alat pengembang (DeveloperToolsAvailability: 0 atau 1), debugging jarak jauh (RemoteDebuggingAllowed), serta isolated-app://* dan app-page.invalid (URLAllowlist), dan tidak mewajibkan mode samaran (IncognitoModeAvailability: 2), proxy (ProxyMode, ProxySettings), atau login di peramban (BrowserSignin: 2). Bila bukan itu sebabnya, kirimkan berkas log di {logs} ke tim dukungan.',
    en: "The browser did not open Halvana's window. Please try again. If a company or school manages this computer, its rules for the browser may forbid it. The administrator must allow developer tools (DeveloperToolsAvailability: 0 or 1), remote debugging (RemoteDebuggingAllowed), isolated-app://* and app-page.invalid (URLAllowlist), and must not force incognito mode (IncognitoModeAvailability: 2), a proxy (ProxyMode, ProxySettings) or a sign-in to the browser (BrowserSignin: 2). If that is not the reason, send the log files in {logs} to support.",
  },
  'fatal.diskFull': {
    id: 'Disk penuh, jadi Halvana tidak bisa menyimpan apa pun di {folder}. Kosongkan sebagian ruang, lalu buka lagi.',
    en: 'The disk is full, so Halvana cannot save anything in {folder}. Free up some space, then open it again.',
  },
  'fatal.notWritable': {
    id: 'Halvana tidak bisa menulis di {folder}. Mungkin disknya hanya-baca, atau folder itu milik pengguna lain, misalnya setelah dipindahkan dari komputer lain. Perintah ini menjadikannya milik Anda:\nsudo chown -R $USER "{folder}"*',
    en: 'Halvana cannot write in {folder}. Its drive may be read-only, or the folder belongs to another user, as after a move from another computer. This command makes it yours:\nsudo chown -R $USER "{folder}"*',
  },
  'elsewhere.title': {
    id: 'Halvana masih terbuka di komputer lain?',
    en: 'Is Halvana still open on another computer?',
  },
  'elsewhere.body': {
    id: 'Data Anda terakhir dipakai di komputer “{computer}”, dan Halvana tidak ditutup di sana. Bila masih terbuka, keluar dulu di sana: terbuka di dua komputer sekaligus, data ini bisa rusak.',
    en: 'Your data was last used on the computer “{computer}”, and Halvana was not closed there. If it is still open, quit it there first: open on two computers at once, this data can be damaged.',
  },
  'elsewhere.open': { id: 'Sudah ditutup, buka di sini', en: 'It is closed, open it here' },
  'elsewhere.cancel': { id: 'Batal', en: 'Cancel' },
  'keyring.locked.title': { id: 'Keyring Anda belum terbuka', en: 'Your keyring is not open' },
  'keyring.locked.body': {
    id: 'Keyring (di KDE: dompet) menjaga login Anda di Halvana. Agar tetap login, pilih Batal, buka Halvana lagi, lalu ketik kata sandi keyring. Bila dibuka tanpa keyring, semua layanan akan keluar dan Anda harus login lagi.',
    en: 'It protects your sign-ins in Halvana (KDE calls it the wallet). To stay signed in, cancel, open Halvana again and enter the keyring’s password. Opened without it, your services are signed out, and you have to sign in to each again.',
  },
  'keyring.other.title': { id: 'Login Anda ada di keyring lain', en: 'Your sign-ins are in another keyring' },
  'keyring.other.body': {
    id: 'Setiap desktop (GNOME, KDE) dan setiap komputer punya keyring sendiri, dan di sini tidak ada yang bisa membuka login Anda di Halvana. Agar tetap login, pilih Batal, lalu kembali ke desktop yang Anda pakai sebelumnya. Bila dibuka di sini, semua layanan akan keluar dan Anda harus login lagi.',
    en: 'Each desktop (GNOME, KDE) and each computer has its own keyring, and none here can open your sign-ins in Halvana. To stay signed in, cancel, and go back to the desktop that you used before. Opened here, your services are signed out, and you have to sign in to each again.',
  },
  'keyring.open': { id: 'Buka tanpa login', en: 'Open signed out' },
  'keyring.cancel': { id: 'Batal', en: 'Cancel' },
  'older.title': { id: 'Halvana {old} masih terbuka', en: 'Halvana {old} is still open' },
  'older.body': {
    id: 'Untuk memakai versi {version}, keluar dulu dari yang lama, juga di tray, lalu buka versi baru ini lagi.',
    en: 'To use version {version}, first quit the old one, also in the tray. Then open this new one again.',
  },
  'crashes.title': { id: 'Halvana berhenti', en: 'Halvana has stopped' },
  'crashes.body': {
    id: 'Peramban yang menampilkan Halvana berhenti lagi tak lama setelah dibuka. Coba buka ulang nanti. Bila terus terjadi, kirimkan berkas log di {logs} ke tim dukungan.',
    en: 'The browser that shows Halvana broke down again soon after the start. Try again later. If it keeps happening, send the log files in {logs} to support.',
  },

  'uiFailure.title': { id: 'Antarmuka Halvana berhenti', en: "Halvana's interface stopped" },
  'uiFailure.body': {
    id: 'Antarmuka gagal dimuat beberapa kali. Layanan Anda tetap berjalan di latar. Muat ulang antarmuka atau keluar dari aplikasi.',
    en: 'The interface failed to load several times. Your services keep running in the background. Reload the interface or quit the app.',
  },
  'uiFailure.reload': { id: 'Muat ulang', en: 'Reload' },
  'uiFailure.quit': { id: 'Keluar', en: 'Quit' },
  'uiFailure.neutralTitle': { id: 'Tampilan berhenti', en: 'The display stopped' },
  'uiFailure.neutralBody': {
    id: 'Tampilan gagal dimuat beberapa kali. Muat ulang atau keluar.',
    en: 'The display failed to load several times. Reload it or quit.',
  },

  'uiHang.title': { id: 'Antarmuka tidak merespons', en: "The interface isn't responding" },
  'uiHang.body': {
    id: 'Antarmuka Halvana tidak merespons lebih dari 10 detik. Tunggu sebentar atau muat ulang antarmuka.',
    en: "Halvana's interface hasn't responded for more than 10 seconds. Wait a moment or reload the interface.",
  },
  'uiHang.reload': { id: 'Muat ulang', en: 'Reload' },
  'uiHang.wait': { id: 'Tunggu', en: 'Wait' },
  'uiHang.neutralTitle': { id: 'Tampilan tidak merespons', en: "The display isn't responding" },
  'uiHang.neutralBody': {
    id: 'Tampilan tidak merespons lebih dari 10 detik. Tunggu sebentar atau muat ulang.',
    en: "The display hasn't responded for more than 10 seconds. Wait a moment or reload it.",
  },

  'gpu.fallbackTitle': { id: 'Akselerasi grafis dimatikan', en: 'Graphics acceleration turned off' },
  'gpu.fallbackBody': {
    id: 'Proses grafis berhenti berulang kali, jadi Halvana beralih ke mode efek ringan. Mulai ulang aplikasi untuk menerapkannya.',
    en: 'The graphics process stopped repeatedly, so Halvana switched to light effects mode. Restart the app to apply it.',
  },
  'gpu.restartNow': { id: 'Mulai ulang sekarang', en: 'Restart now' },
  'gpu.later': { id: 'Nanti', en: 'Later' },

  'lock.pinFormat': { id: 'PIN harus 6–12 angka.', en: 'The PIN must be 6–12 digits.' },
  'lock.pinWeak': {
    id: 'PIN terlalu mudah ditebak (angka sama semua atau berurutan).',
    en: 'The PIN is too easy to guess (all the same or sequential digits).',
  },
  'lock.passwordShort': { id: 'Kata sandi minimal 8 karakter.', en: 'The password must be at least 8 characters.' },
  'lock.passwordWeak': { id: 'Kata sandi terlalu mudah ditebak.', en: 'The password is too easy to guess.' },
  'lock.wrongCurrent': { id: 'PIN/kata sandi sekarang salah.', en: 'The current PIN/password is wrong.' },
  'lock.promptApp': { id: 'Buka kunci Halvana', en: 'Unlock Halvana' },
  'lock.promptService': { id: 'Buka kunci {name}', en: 'Unlock {name}' },
  'lock.throttled': {
    id: 'Terlalu banyak percobaan salah. Coba lagi sebentar lagi.',
    en: 'Too many wrong attempts. Try again shortly.',
  },

  'shortcut.globalConflict': {
    id: 'Pintasan global {accelerator} sudah dipakai aplikasi lain. Pilih kombinasi lain di Pengaturan.',
    en: 'The global shortcut {accelerator} is already used by another app. Choose another combination in Settings.',
  },
  'shortcut.globalInvalid': {
    id: 'Pintasan global "{accelerator}" tidak valid. Gunakan Ctrl/Alt/Shift plus satu tombol.',
    en: 'The global shortcut "{accelerator}" is not valid. Use Ctrl/Alt/Shift plus one key.',
  },

  'hvchatQuit.title': { id: 'Pesan HV Chat belum terkirim', en: 'HV Chat messages not sent' },
  'hvchatQuit.message': {
    id: 'Ada pesan HV Chat yang belum terkirim.',
    en: 'Some HV Chat messages have not been sent.',
  },
  'hvchatQuit.confirming': {
    id: '{count} pesan sedang dipastikan terkirim.',
    en: '{count} still being confirmed as sent.',
  },
  'hvchatQuit.held': {
    id: '{count} pesan ditahan sampai server pulih.',
    en: '{count} on hold until the server recovers.',
  },
  'hvchatQuit.failed': { id: '{count} pesan gagal terkirim.', en: '{count} failed to send.' },
  'hvchatQuit.detail': {
    id: 'Bila Anda keluar sekarang, perangkat ini berhenti mencoba mengirimnya dan pesan itu mungkin tidak sampai. Pilih Tunggu supaya HV Chat terus mencoba.',
    en: 'If you quit now, this device stops trying to send them and they may never arrive. Choose Wait to let HV Chat keep trying.',
  },
  'hvchatQuit.wait': { id: 'Tunggu', en: 'Wait' },
  'hvchatQuit.quit': { id: 'Tetap keluar', en: 'Quit anyway' },
  'hvchatQuit.restartTitle': { id: 'Mulai ulang Halvana?', en: 'Restart Halvana?' },
  'hvchatQuit.restartMessage': {
    id: 'Jendela Halvana perlu dimulai ulang, tetapi ada pesan HV Chat yang belum terkirim.',
    en: 'The Halvana window needs a restart, but some HV Chat messages have not been sent.',
  },
  'hvchatQuit.restartDetail': {
    id: 'Bila dimulai ulang sekarang, perangkat ini berhenti mencoba mengirimnya dan pesan itu mungkin tidak sampai. Pilih Tunggu: aplikasi dimulai ulang sendiri begitu kiriman selesai.',
    en: 'If you restart now, this device stops trying to send them and they may never arrive. Choose Wait: the app restarts by itself once they are sent.',
  },
  'hvchatQuit.restartNow': { id: 'Mulai ulang sekarang', en: 'Restart now' },
} satisfies TextTable;
