// E-mail.
import { siGmail, siIcloud, siProtonmail, siTuta, siZoho } from 'simple-icons';
import { defineEntries } from '../define-entries';
import {
  countryHosts,
  GOOGLE_HOSTS,
  MICROSOFT_LOGIN,
  OAUTH_APPLE,
  OAUTH_GOOGLE,
  OUTLOOK_HOSTS,
  site,
} from '../host-sets';
import { brandIcon, letterIcon } from '../icon-drawing';
import { CLIP } from '../permission-sets';
import { dom, titleAny, titleCountWord, titlePrefix } from '../unread-strategies';

export const EMAIL = defineEntries('email', [
  {
    id: 'gmail',
    name: 'Gmail',
    url: 'https://mail.google.com/',
    description: {
      id: 'Email Gmail, juga untuk akun Google Workspace.',
      en: 'Gmail, also for Google Workspace accounts.',
    },
    keywords: ['email', 'surel', 'google mail', 'google workspace', 'gsuite'],
    icon: brandIcon(siGmail),
    userAgent: 'firefox',
    unread: dom('gmail'), // the title has the count only while the inbox is open
    permissions: CLIP,
    allowedHosts: GOOGLE_HOSTS,
  },
  {
    id: 'outlook',
    name: 'Outlook',
    url: 'https://outlook.live.com/mail/',
    description: {
      id: 'Email Outlook, Hotmail, dan Microsoft 365.',
      en: 'Outlook, Hotmail, and Microsoft 365 email.',
    },
    keywords: ['hotmail', 'live', 'msn', 'microsoft 365', 'office 365', 'email', 'surel'],
    icon: letterIcon('O', '#0078d4'),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: OUTLOOK_HOSTS,
  },
  {
    id: 'yahoo-mail',
    name: 'Yahoo Mail',
    url: 'https://mail.yahoo.com/',
    description: {
      id: 'Email Yahoo.',
      en: 'Yahoo email.',
    },
    keywords: ['yahoo', 'ymail', 'email', 'surel'],
    icon: letterIcon('Y!', '#6001d2'),
    unread: titleCountWord,
    permissions: CLIP,
    allowedHosts: site('yahoo.com'),
  },
  {
    id: 'icloud-mail',
    name: 'iCloud Mail',
    url: 'https://www.icloud.com/mail/',
    description: {
      id: 'Email iCloud. Masuk dengan Akun Apple Anda.',
      en: 'iCloud email. Sign in with your Apple Account.',
    },
    keywords: ['apple', 'icloud', 'me.com', 'email', 'surel'],
    icon: brandIcon(siIcloud),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: [...site('icloud.com'), 'idmsa.apple.com', ...OAUTH_APPLE],
  },
  {
    id: 'protonmail',
    name: 'Proton Mail',
    url: 'https://mail.proton.me/',
    description: {
      id: 'Email terenkripsi Proton Mail.',
      en: 'Proton Mail encrypted email.',
    },
    keywords: ['proton', 'email', 'terenkripsi', 'privasi'],
    icon: brandIcon(siProtonmail),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: site('proton.me'),
  },
  {
    id: 'zoho-mail',
    name: 'Zoho Mail',
    url: 'https://mail.zoho.com/',
    allowCustomUrl: true,
    description: {
      id: 'Email bisnis Zoho. Bila akun Anda ada di pusat data lain, ganti alamatnya, mis. https://mail.zoho.eu.',
      en: 'Zoho business email. If your account is in another data centre, change the address, e.g. https://mail.zoho.eu.',
    },
    keywords: ['zoho', 'email bisnis', 'email', 'surel'],
    icon: brandIcon(siZoho),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: [
      ...countryHosts('zoho', ['com', 'eu', 'in', 'com.au', 'jp']),
      ...OAUTH_GOOGLE,
      ...MICROSOFT_LOGIN,
      ...OAUTH_APPLE,
    ],
  },
  {
    id: 'fastmail',
    name: 'Fastmail',
    url: 'https://app.fastmail.com/',
    description: {
      id: 'Email, kalender, dan kontak Fastmail.',
      en: 'Fastmail email, calendar, and contacts.',
    },
    keywords: ['email', 'surel', 'privasi'],
    icon: letterIcon('Fm', '#0067b9'),
    unread: titleAny,
    permissions: CLIP,
    allowedHosts: site('fastmail.com'),
  },
  {
    id: 'tuta',
    name: 'Tuta Mail',
    url: 'https://app.tuta.com/',
    description: {
      id: 'Email dan kalender terenkripsi Tuta (dulu Tutanota).',
      en: 'Tuta encrypted email and calendar (formerly Tutanota).',
    },
    keywords: ['tutanota', 'email', 'terenkripsi', 'privasi'],
    icon: brandIcon(siTuta),
    unread: titlePrefix,
    permissions: CLIP,
    allowedHosts: [...site('tuta.com'), ...site('tutanota.com')],
  },
]);
