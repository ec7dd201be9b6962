// What automation says when it fails. The flows say it in Indonesian, which is also the key to the English text.
import type { Lang } from '../../../shared/base/language';

const ENGLISH: Readonly<Record<string, string>> = {
  // The request.
  'nomor telepon tidak valid (harus 8–15 digit dengan kode negara, mis. +62 812-xxxx-xxxx)':
    'This is not a phone number with its country code (8 to 15 digits, such as +62 812-xxxx-xxxx)',
  'tujuan Telegram harus @username atau nomor telepon':
    'In Telegram the recipient must be a @username or a phone number',
  'username Telegram tidak valid': 'This is not a valid Telegram @username',
  'nama chat tidak valid': "This is not a valid chat's name",
  'teks pesan kosong': 'The message is empty',
  'WhatsApp tidak mendukung @username': 'WhatsApp has no @usernames',
  'WhatsApp butuh nomor telepon tujuan': 'WhatsApp needs a phone number',
  'WhatsApp butuh nomor telepon atau nama chat tujuan': "WhatsApp needs a phone number or a chat's name",

  // The chat.
  'ada beberapa chat bernama sama; pakai nomor telepon atau @username':
    'Several chats have this name; use a phone number or @username',
  'chat dengan nama itu tidak ditemukan': 'There is no chat with this name',
  'nomor tidak terdaftar di WhatsApp': 'This number is not on WhatsApp',
  'username/nomor tidak ditemukan di Telegram': 'This @username or number was not found in Telegram',
  'pengguna sedang mengubah, membalas, atau meneruskan pesan di chat yang terbuka, dan itu tidak boleh terganggu':
    'The user has begun to edit, answer or forward a message in the open chat, and that must not be disturbed',
  'tidak bisa mengirim pesan ke chat ini (diblokir atau dibatasi)':
    'This chat takes no messages (it is blocked or restricted)',
  'tidak bisa mengirim pesan di chat ini (kanal, diblokir, atau dibatasi)':
    'This chat takes no messages (it is a channel, blocked or restricted)',
  'hasil pencarian layanan tidak lengkap, jadi tidak pasti hanya ada satu chat dengan nama itu; pesan tidak dikirim':
    "The service's search gave only some results, so there may be more than one chat with this name; nothing was sent",
  'hasil cari WhatsApp berubah-ubah sehingga chat tujuan tidak bisa dipastikan tanpa memuat ulang; pesan tidak dikirim, coba lagi sebentar lagi':
    "WhatsApp's search results kept changing, so the right chat was not certain; nothing was sent, try again in a moment",
  'chat tujuan tidak bisa dipastikan tanpa memuat ulang WhatsApp; pesan tidak dikirim':
    'The right chat was not certain without loading WhatsApp anew; nothing was sent',
  'chat tujuan tidak dapat dipastikan; tutup chat yang sedang terbuka lalu coba lagi':
    'The right chat was not certain; close the open chat and try again',
  'chat berubah sebelum pesan dikirim; pesan tidak dikirim': 'Another chat was opened meanwhile; nothing was sent',
  'chat yang terbuka berubah': 'Another chat was opened meanwhile',
  'chat tidak terbuka': 'The chat did not open',
  'chat tujuan tidak terbuka': 'The chat did not open',
  'chat hasil cari tidak terbuka': 'The chat that the search found did not open',
  'WhatsApp tidak membuka chat tujuan': 'WhatsApp did not open the chat',
  'Telegram tidak membuka chat tujuan': 'Telegram did not open the chat',

  // The service and its page.
  'WhatsApp belum login: pindai kode QR di aplikasi Halvana':
    'WhatsApp is signed out: scan its QR code in the Halvana app',
  'Telegram belum login: masuk dulu di aplikasi Halvana': 'Telegram is signed out: sign in to it in the Halvana app',
  'WhatsApp Web sedang aktif di jendela/perangkat lain; pilih "Gunakan di sini" di Halvana':
    'WhatsApp Web is in use in another window or on another computer; choose "Use here" in Halvana',
  'WhatsApp menampilkan tanda pembatasan akun; kirim otomatis dijeda':
    'WhatsApp shows signs of an account restriction; automated sending is paused',
  'WhatsApp Web tidak selesai dimuat': 'WhatsApp Web did not finish loading',
  'Telegram Web tidak selesai dimuat': 'Telegram Web did not finish loading',
  'halaman layanan tidak selesai dimuat dalam batas waktu': "The service's page did not load in time",
  'halaman layanan gagal dimuat (periksa koneksi internet)':
    "The service's page did not load (check the internet connection)",
  'halaman layanan berhenti (crash)': "The service's page has crashed",
  'halaman layanan dimuat ulang atau berhenti di tengah perintah':
    "The service's page loaded anew, or ended, in the middle of the command",
  'halaman layanan tidak merespons': "The service's page did not respond",
  'layanan sedang menampilkan halaman di luar layanannya (mis. login)':
    'The service shows a page of another site, such as a sign-in',
  'layanan tersebut sedang dinonaktifkan pengguna': 'The user has switched this service off',
  'layanan tidak ada lagi': 'This service no longer exists',
  'aplikasi belum siap': 'The app is not ready yet',
  'kotak cari WhatsApp tidak ditemukan': "WhatsApp's search box was not found",
  'kotak cari WhatsApp tidak menerima kueri': "WhatsApp's search box took no text",

  // The message.
  'kotak pesan tidak ditemukan': 'The message box was not found',
  'kotak pesan tidak muncul': 'The message box did not appear',
  'kotak pesan tidak bisa dikosongkan': 'The message box could not be emptied',
  'tidak bisa mengetik di kotak pesan layanan': "The service's message box took no text",
  'pesan tidak terkirim: tombol kirim tidak merespons': 'The message was not sent: the send button did not respond',
  'layanan menandai pesan gagal terkirim': 'The service marks the message as failed',

  // The time.
  'perintah sudah kedaluwarsa': 'The command has expired',
  'perintah melewati batas waktu': 'The command took too long',
  'batas waktu perintah habis': 'The command took too long',
  'batas waktu habis': 'The command took too long',
  'eksekusi dihentikan': 'The command was stopped',
  'kesalahan internal otomasi': 'The automation had an internal error',
};

/** A text that has no English stays as it is. */
export const automationText = (text: string, lang: Lang) => (lang === 'en' ? (ENGLISH[text] ?? text) : text);
