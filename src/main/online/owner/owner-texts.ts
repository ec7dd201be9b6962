// Why a choice on the screen of another owner's data was refused.
import { createLookup } from '../../base/texts/text-lookup';

/**
 * The gate picks the language when it throws, so an error keeps the language of that moment.
 * `wipeLocked` comes before anything is deleted. `wipeIncomplete` is used only when no failed step
 * brought a `CoreError`, whose own text would say what is left.
 */
export const ownerText = createLookup({
  adoptRefused: {
    id: 'Belum pasti bahwa data ini bukan milik orang lain. Coba lagi, atau pilih Keluar.',
    en: 'It is not certain that this data is nobody else’s. Try again, or choose Sign out.',
  },
  wipeIncomplete: {
    id: 'Sebagian data di PC ini belum terhapus. Coba lagi; bila tetap gagal, mulai ulang aplikasi.',
    en: 'Some data on this PC could not be removed. Try again; if it keeps failing, restart the app.',
  },
  wipeLocked: {
    id: 'Sebagian layanan di PC ini dikunci pemiliknya dengan PIN, jadi datanya tidak bisa dihapus tanpa PIN itu. Pilih Keluar, atau minta pemilik membuka kuncinya.',
    en: 'Some services on this PC are locked by their owner with a PIN, so their data cannot be removed without it. Choose Sign out, or ask the owner to unlock them.',
  },
});
