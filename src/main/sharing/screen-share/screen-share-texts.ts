// What the core itself says of screen sharing.
import { createLookup } from '../../base/texts/text-lookup';

export const screenShareText = createLookup({
  pickerTitle: { id: 'Bagikan layar · Halvana', en: 'Share your screen · Halvana' },
  startTitle: { id: '{service} mulai membagikan layar Anda', en: '{service} started sharing your screen' },
  startBody: { id: 'Bukan Anda? Tekan Hentikan.', en: 'Not you? Press Stop.' },
  startBodyClick: {
    id: 'Bukan Anda? Klik untuk membuka Halvana lalu hentikan.',
    en: 'Not you? Click to open Halvana and stop it.',
  },
  stopAction: { id: 'Hentikan', en: 'Stop' },
  close: { id: 'Tutup', en: 'Close' },
  requestGone: {
    id: 'Permintaan berbagi layar ini sudah tidak berlaku.',
    en: 'This screen sharing request is no longer valid.',
  },
});
