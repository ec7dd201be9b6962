// What the person reads when a service may not capture the screen.
import { createLookup } from '../../../base/texts/text-lookup';

export const captureText = createLookup({
  remoteControl: {
    id: 'Seseorang sedang memakai {service} lewat Tampilan Langsung. Anda bisa membagikan layar setelah itu berakhir.',
    en: 'Somebody is using {service} through Live View. You can share your screen once that has ended.',
  },
  violation: {
    id: 'Layanan dihentikan: halaman mencoba menangkap layar tanpa pemilih Halvana. Berbagi layar untuk layanan ini mati sampai aplikasi dibuka ulang. Muat ulang untuk melanjutkan.',
    en: 'Service stopped: the page tried to capture the screen without the Halvana picker. Screen sharing for this service is off until the app is reopened. Reload to continue.',
  },
});
