// What team access says in its refusals and notices.
import { createLookup } from '../../base/texts/text-lookup';

/**
 * Holds the wording of team access in Indonesian (id) and English (en) and turns it into one
 * function, which takes the language, a key and, where needed, parameters. Words in braces, such
 * as {team}, {name} and {role}, are places for parameters, so both languages of an entry have to
 * use the same ones; newMemberTitle needs a name and a role. The keys are part of the function's
 * type, so renaming one shows up wherever it is used. The 15 minutes in memberPinLockedBody are
 * plain text and follow no constant.
 */
export const teamText = createLookup({
  unavailable: {
    id: 'Akses Tim belum tersedia di aplikasi ini.',
    en: 'Team Access is not available in this app yet.',
  },
  notSignedIn: { id: 'Masuk ke akun Halvana dulu.', en: 'Sign in to your Halvana account first.' },
  itemUnavailable: {
    id: 'Channel ini sedang tidak bisa dibuka. Lihat keterangannya di sidebar.',
    en: 'This channel cannot be opened right now. See the note in the sidebar.',
  },
  teamUnavailable: { id: 'Tim ini sedang tidak bisa dibuka.', en: 'This team cannot be opened right now.' },
  invalidRequest: { id: 'Permintaan tidak sah.', en: 'Invalid request.' },
  pinRequired: {
    id: 'Aplikasi terkunci. Masukkan PIN kunci aplikasi untuk membuka panel tim.',
    en: 'The app is locked. Enter the app lock PIN to open the team panel.',
  },
  pinWrong: { id: 'PIN kunci aplikasi salah.', en: 'Wrong app lock PIN.' },
  pinThrottled: {
    id: 'Terlalu banyak percobaan PIN. Coba lagi sebentar lagi.',
    en: 'Too many PIN attempts. Try again shortly.',
  },
  handoffFailed: {
    id: 'Dasbor tim gagal dibuka. Coba lagi.',
    en: 'The team dashboard could not be opened. Try again.',
  },
  panelUnsupported: {
    id: 'Panel tim tidak tersedia di versi aplikasi ini.',
    en: 'The team panel is not available in this version of the app.',
  },
  revokedToast: { id: 'Akses Anda ke {team} berakhir.', en: 'Your access to {team} has ended.' },
  revokedToastUnnamed: { id: 'Akses Anda ke tim ini berakhir.', en: 'Your access to this team has ended.' },
  storeUnreadable: {
    id: 'Pengaturan Akses Tim di PC ini tidak bisa dibaca. Mulai ulang aplikasi.',
    en: 'Team Access settings on this PC cannot be read. Restart the app.',
  },
  newMemberTitle: { id: 'Anggota tim baru: {name} ({role})', en: 'New team member: {name} ({role})' },
  newMemberBody: {
    id: 'Bukan Anda atau admin Anda yang mengundang? Periksa tim di dasbor dan keluarkan aksesnya.',
    en: 'Not invited by you or your admin? Review your team in the dashboard and remove their access.',
  },
  roleAdmin: { id: 'Admin', en: 'Admin' },
  roleAgent: { id: 'Agen', en: 'Agent' },
  memberFallback: { id: 'Anggota tim', en: 'Team member' },
  memberPinLockedTitle: { id: 'PIN Tampilan Langsung {name} dikunci', en: "{name}'s Live View PIN is locked" },
  memberPinLockedBody: {
    id: 'Terlalu banyak PIN salah dari {name}. Tampilan Langsung anggota ini dijeda 15 menit.',
    en: 'Too many wrong PINs from {name}. Live View for this member is paused for 15 minutes.',
  },
  memberPinWipedBody: {
    id: 'PIN Tampilan Langsung {name} dihapus karena terlalu sering salah. Atur PIN baru di Pengaturan › Tim.',
    en: "{name}'s Live View PIN was removed after too many wrong attempts. Set a new PIN in Settings › Team.",
  },
});
/**
 * The same lookup with the language already filled in. Key and parameters are taken from the
 * second and third parameter of teamText, so a new entry is allowed here without a change. The
 * team service makes such a function that asks for the language at each call, so a text follows a
 * language switch.
 */
export type TeamText = (key: Parameters<typeof teamText>[1], params?: Parameters<typeof teamText>[2]) => string;
