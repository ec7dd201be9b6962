// What automation says when it fails: to a person in their language, to an assistant in English, and to the log in
// Indonesian.
import { createLookup, type TextTable } from '../../base/texts/text-lookup';

const AUTOMATION_TEXTS = {
  // The request.
  phoneInvalid: {
    id: 'nomor telepon tidak valid (harus 8–15 digit dengan kode negara, mis. +62 812-xxxx-xxxx)',
    en: 'This is not a phone number with its country code (8 to 15 digits, such as +62 812-xxxx-xxxx)',
  },
  telegramRecipient: {
    id: 'tujuan Telegram harus @username atau nomor telepon',
    en: 'In Telegram the recipient must be a @username or a phone number',
  },
  usernameInvalid: { id: 'username Telegram tidak valid', en: 'This is not a valid Telegram @username' },
  chatNameInvalid: { id: 'nama chat tidak valid', en: "This is not a valid chat's name" },
  emptyText: { id: 'teks pesan kosong', en: 'The message is empty' },
  payloadInvalid: { id: 'payload tidak valid: {paths}', en: 'The payload is not valid: {paths}' },
  accountMissing: {
    id: 'perintah ini butuh account (id layanan dari inventory)',
    en: 'This command needs an account (the id of a service)',
  },
  noUsernames: { id: 'WhatsApp tidak mendukung @username', en: 'WhatsApp has no @usernames' },
  phoneOrNameMissing: {
    id: 'WhatsApp butuh nomor telepon atau nama chat tujuan',
    en: "WhatsApp needs a phone number or a chat's name",
  },

  // What it may do.
  aiMayNotRead: {
    id: 'AI tidak diizinkan membaca percakapan di layanan ini',
    en: 'The AI is not allowed to read conversations in this service',
  },
  aiMayNotSend: {
    id: 'AI tidak diizinkan mengirim pesan di layanan ini',
    en: 'The AI is not allowed to send messages in this service',
  },
  webMayNotRead: {
    id: 'Dasbor web tidak diizinkan membaca percakapan di layanan ini',
    en: 'The web dashboard is not allowed to read conversations in this service',
  },
  webMayNotSend: {
    id: 'Dasbor web tidak diizinkan mengirim pesan di layanan ini',
    en: 'The web dashboard is not allowed to send messages in this service',
  },
  serviceLocked: {
    id: 'layanan ini sedang dikunci; AI tidak diizinkan sampai dibuka',
    en: 'This service is locked; the AI is not allowed in until it is unlocked',
  },
  readsOff: {
    id: 'otomasi baca layanan ini dimatikan sementara oleh Halvana',
    en: 'Halvana has switched off reading in this service for the time being',
  },
  accountRestricted: {
    id: 'WhatsApp menampilkan tanda pembatasan akun; kirim otomatis dijeda',
    en: 'WhatsApp shows signs of an account restriction; automated sending is paused',
  },
  otherTicket: {
    id: 'tiket pagar kirim tidak cocok dengan layanan tujuan; pesan tidak dikirim',
    en: 'The permission to send was for another service; nothing was sent',
  },

  // The chat.
  sameNames: {
    id: 'ada beberapa chat bernama sama; pakai nomor telepon atau @username',
    en: 'Several chats have this name; use a phone number or @username',
  },
  nameUnknown: { id: 'chat dengan nama itu tidak ditemukan', en: 'There is no chat with this name' },
  numberUnknown: { id: 'nomor tidak terdaftar di WhatsApp', en: 'This number is not on WhatsApp' },
  addressUnknown: {
    id: 'username/nomor tidak ditemukan di Telegram',
    en: 'This @username or number was not found in Telegram',
  },
  draftChatUnknown: { id: 'chat dengan draf itu tidak ditemukan', en: 'The chat of this draft was not found' },
  chatInUse: {
    id: 'pengguna sedang mengubah, membalas, atau meneruskan pesan di chat yang terbuka, dan itu tidak boleh terganggu',
    en: 'The user has begun to edit, answer or forward a message in the open chat, and that must not be disturbed',
  },
  callGoesOn: {
    id: 'pengguna sedang dalam panggilan di layanan ini, dan memuat ulang halamannya akan memutusnya; coba lagi sesudahnya',
    en: 'The user is in a call in this service, and loading its page anew would end that; try again afterwards',
  },
  chatBlocked: {
    id: 'tidak bisa mengirim pesan ke chat ini (diblokir atau dibatasi)',
    en: 'This chat takes no messages (it is blocked or restricted)',
  },
  chatOrChannelBlocked: {
    id: 'tidak bisa mengirim pesan di chat ini (kanal, diblokir, atau dibatasi)',
    en: 'This chat takes no messages (it is a channel, blocked or restricted)',
  },
  searchIncomplete: {
    id: 'hasil pencarian layanan tidak lengkap, jadi tidak pasti hanya ada satu chat dengan nama itu; pesan tidak dikirim',
    en: "The service's search gave only some results, so there may be more than one chat with this name; nothing was sent",
  },
  resultsShifting: {
    id: 'hasil cari WhatsApp berubah-ubah sehingga chat tujuan tidak bisa dipastikan tanpa memuat ulang; pesan tidak dikirim, coba lagi sebentar lagi',
    en: "WhatsApp's search results kept changing, so the right chat was not certain; nothing was sent, try again in a moment",
  },
  rowsShifting: {
    id: 'baris hasil cari berubah sebelum dibuka ({tries}× berturut-turut): WhatsApp terus memperbarui hasil cari; pesan tidak dikirim, coba lagi sebentar lagi',
    en: "WhatsApp's search results changed before one could be opened ({tries} times in a row); nothing was sent, try again in a moment",
  },
  chatUncertain: {
    id: 'chat tujuan tidak bisa dipastikan tanpa memuat ulang WhatsApp; pesan tidak dikirim',
    en: 'The right chat was not certain without loading WhatsApp anew; nothing was sent',
  },
  openChatUncertain: {
    id: 'chat tujuan tidak dapat dipastikan; tutup chat yang sedang terbuka lalu coba lagi',
    en: 'The right chat was not certain; close the open chat and try again',
  },
  chatChanged: {
    id: 'chat berubah sebelum pesan dikirim; pesan tidak dikirim',
    en: 'Another chat was opened meanwhile; nothing was sent',
  },
  chatNotOpened: { id: 'chat tidak terbuka', en: 'The chat did not open' },
  targetNotOpened: { id: 'chat tujuan tidak terbuka', en: 'The chat did not open' },
  resultNotOpened: { id: 'chat hasil cari tidak terbuka', en: 'The chat that the search found did not open' },
  whatsAppNotOpened: { id: 'WhatsApp tidak membuka chat tujuan', en: 'WhatsApp did not open the chat' },
  telegramNotOpened: { id: 'Telegram tidak membuka chat tujuan', en: 'Telegram did not open the chat' },

  // The service and its page.
  accountUnknown: { id: 'tidak ada layanan dengan account tersebut', en: 'There is no service with this account' },
  otherType: { id: 'account tersebut bukan layanan {type}', en: 'The service with this account is not {type}' },
  typeUnknown: { id: 'tipe layanan tidak dikenal', en: 'This type of service is not known' },
  notSupported: { id: 'layanan {service} tidak mendukung {type}', en: 'The service {service} does not support {type}' },
  serviceOff: { id: 'layanan tersebut sedang dinonaktifkan pengguna', en: 'The user has switched this service off' },
  serviceMoving: {
    id: 'layanan sedang dipindahkan atau disalin ke komputer lain',
    en: 'This service is being moved or copied to another computer',
  },
  serviceGone: { id: 'layanan tidak ada lagi', en: 'This service no longer exists' },
  serviceAddressInvalid: { id: 'URL layanan tidak valid', en: "The service's address is not valid" },
  serviceNotLoaded: { id: 'layanan tidak bisa dimuat', en: 'The service could not be loaded' },
  whatsAppSignedOut: {
    id: 'WhatsApp belum login: pindai kode QR di aplikasi Halvana',
    en: 'WhatsApp is signed out: scan its QR code in the Halvana app',
  },
  telegramSignedOut: {
    id: 'Telegram belum login: masuk dulu di aplikasi Halvana',
    en: 'Telegram is signed out: sign in to it in the Halvana app',
  },
  whatsAppElsewhere: {
    id: 'WhatsApp Web sedang aktif di jendela/perangkat lain; pilih "Gunakan di sini" di Halvana',
    en: 'WhatsApp Web is in use in another window or on another computer; choose "Use here" in Halvana',
  },
  whatsAppNotLoaded: { id: 'WhatsApp Web tidak selesai dimuat', en: 'WhatsApp Web did not finish loading' },
  telegramNotLoaded: { id: 'Telegram Web tidak selesai dimuat', en: 'Telegram Web did not finish loading' },
  pageLate: {
    id: 'halaman layanan tidak selesai dimuat dalam batas waktu',
    en: "The service's page did not load in time",
  },
  pageNotFinished: { id: 'halaman layanan tidak selesai dimuat', en: "The service's page did not finish loading" },
  pageOffline: {
    id: 'halaman layanan gagal dimuat (periksa koneksi internet)',
    en: "The service's page did not load (check the internet connection)",
  },
  pageFailed: { id: 'halaman layanan gagal dimuat ({reason})', en: "The service's page did not load ({reason})" },
  pageCrashed: { id: 'halaman layanan berhenti (crash)', en: "The service's page has crashed" },
  pageClosed: { id: 'view layanan sudah ditutup', en: "The service's page was closed" },
  pageEnded: { id: 'view layanan tertutup atau crash', en: "The service's page was closed or has crashed" },
  pageGone: {
    id: 'halaman layanan dimuat ulang atau berhenti di tengah perintah',
    en: "The service's page loaded anew, or ended, in the middle of the command",
  },
  pageSilent: { id: 'halaman layanan tidak merespons', en: "The service's page did not respond" },
  pageElsewhere: {
    id: 'layanan sedang menampilkan halaman di luar layanannya (mis. login)',
    en: 'The service shows a page of another site, such as a sign-in',
  },
  appNotReady: { id: 'aplikasi belum siap', en: 'The app is not ready yet' },
  searchBoxMissing: { id: 'kotak cari WhatsApp tidak ditemukan', en: "WhatsApp's search box was not found" },
  searchBoxDeaf: { id: 'kotak cari WhatsApp tidak menerima kueri', en: "WhatsApp's search box took no text" },

  // The message.
  composerMissing: { id: 'kotak pesan tidak ditemukan', en: 'The message box was not found' },
  composerLate: { id: 'kotak pesan tidak muncul', en: 'The message box did not appear' },
  composerFull: { id: 'kotak pesan tidak bisa dikosongkan', en: 'The message box could not be emptied' },
  composerDeaf: { id: 'tidak bisa mengetik di kotak pesan layanan', en: "The service's message box took no text" },
  noTextBox: { id: 'tidak ada kotak teks yang fokus', en: 'No text box has the focus' },
  noLineBreak: { id: 'tidak bisa membuat baris baru di kotak pesan', en: 'The message box took no line break' },
  sendButtonDeaf: {
    id: 'pesan tidak terkirim: tombol kirim tidak merespons',
    en: 'The message was not sent: the send button did not respond',
  },
  messageFailed: { id: 'layanan menandai pesan gagal terkirim', en: 'The service marks the message as failed' },

  // The time, and the rest.
  expired: { id: 'perintah sudah kedaluwarsa', en: 'The command has expired' },
  commandTooLong: { id: 'perintah melewati batas waktu', en: 'The command took too long' },
  commandTimeUp: { id: 'batas waktu perintah habis', en: 'The command took too long' },
  timeUp: { id: 'batas waktu habis', en: 'The command took too long' },
  stopped: { id: 'eksekusi dihentikan', en: 'The command was stopped' },
  resultInvalid: { id: 'hasil otomasi tidak valid', en: "The automation's result is not valid" },
  internal: { id: 'kesalahan internal otomasi', en: 'The automation had an internal error' },
} satisfies TextTable;

export type AutomationTextKey = keyof typeof AUTOMATION_TEXTS;
export const automationText = createLookup(AUTOMATION_TEXTS);
