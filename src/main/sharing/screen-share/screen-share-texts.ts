// What the core itself says of screen sharing.
import { createLookup } from '../../base/texts/text-lookup';

/**
 * Each entry says the same in Indonesian and English, and both use the same placeholders. The
 * count leaves out the service that is named: pillTwo reads "1 other service" and so fits two
 * services, pillMany fits three or more, with a count from 2 up. The Indonesian wording is the
 * same in both, as its nouns do not change with number. Services are counted, not shares: one
 * service that shows two things still gets pillOne. startBody speaks of a button, startBodyClick
 * of a click that opens the app, so they are not interchangeable.
 */
export const screenShareText = createLookup({
  pickerTitle: { id: 'Bagikan layar · Halvana', en: 'Share your screen · Halvana' },
  pickerFailed: {
    id: 'Jendela untuk memilih layar tidak bisa dibuka. Coba bagikan lagi.',
    en: 'The window for choosing a screen could not be opened. Try sharing again.',
  },
  startTitle: { id: '{service} mulai membagikan layar Anda', en: '{service} started sharing your screen' },
  startBody: { id: 'Bukan Anda? Tekan Hentikan.', en: 'Not you? Press Stop.' },
  startBodyClick: {
    id: 'Bukan Anda? Klik untuk membuka Halvana lalu hentikan.',
    en: 'Not you? Click to open Halvana and stop it.',
  },
  stopAction: { id: 'Hentikan', en: 'Stop' },
  close: { id: 'Tutup', en: 'Close' },
  pillTitle: { id: 'Halvana · berbagi layar', en: 'Halvana · screen sharing' },
  pillGeneric: { id: 'Layar Anda sedang dibagikan', en: 'Your screen is being shared' },
  pillOne: { id: '{service} sedang membagikan layar Anda', en: '{service} is sharing your screen' },
  pillTwo: {
    id: '{service} dan {count} layanan lain sedang membagikan layar Anda',
    en: '{service} and {count} other service are sharing your screen',
  },
  pillMany: {
    id: '{service} dan {count} layanan lain sedang membagikan layar Anda',
    en: '{service} and {count} other services are sharing your screen',
  },
  pillStop: { id: 'Hentikan berbagi layar', en: 'Stop screen sharing' },
  pillStopAll: { id: 'Hentikan semua berbagi layar', en: 'Stop all screen sharing' },
  pillHideHint: {
    id: 'Sembunyikan pil ini sampai berbagi berikutnya',
    en: 'Hide this pill until the next share',
  },
  requestGone: {
    id: 'Permintaan berbagi layar ini sudah tidak berlaku.',
    en: 'This screen sharing request is no longer valid.',
  },
});
