// What a service shows after it tried to capture the screen in secret.
import { createLookup } from '../../../base/texts/text-lookup';

export const captureText = createLookup({
  violation: {
    id: 'Layanan dihentikan: halaman mencoba menangkap layar tanpa pemilih Halvana. Berbagi layar untuk layanan ini mati sampai aplikasi dibuka ulang. Muat ulang untuk melanjutkan.',
    en: 'Service stopped: the page tried to capture the screen without the Halvana picker. Screen sharing for this service is off until the app is reopened. Reload to continue.',
  },
});
