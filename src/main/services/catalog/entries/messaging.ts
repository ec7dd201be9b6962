// Messengers.
import {
  siDiscord,
  siElement,
  siGooglemessages,
  siInstagram,
  siMessenger,
  siTelegram,
  siWechat,
  siWhatsapp,
  siZalo,
} from 'simple-icons';
import { COMMAND_TYPES } from '../../../../shared/assistant/command-types';
import { type CatalogEntry, defineEntries } from '../define-entries';
import {
  FACEBOOK_HOSTS,
  GOOGLE_HOSTS,
  INSTAGRAM_HOSTS,
  OAUTH_APPLE,
  OAUTH_GITHUB,
  OAUTH_GITLAB,
  OAUTH_GOOGLE,
  site,
} from '../host-sets';
import { brandIcon } from '../icon-drawing';
import { CALLS, CLIP, MEETINGS, VOICE } from '../permission-sets';
import { dom, titleAny, titleBracket, titlePrefixChats } from '../unread-strategies';

// Telegram's pages count reliably, so their zero needs less time to be believed.
const TELEGRAM_ZERO_STABLE_MS = 1_500;

const whatsappWeb = {
  url: 'https://web.whatsapp.com/',
  unread: titlePrefixChats,
  loginDetector: 'whatsapp',
  permissions: MEETINGS,
  allowedHosts: ['web.whatsapp.com'],
} satisfies Partial<CatalogEntry>;

export const MESSAGING = defineEntries('messaging', [
  {
    ...whatsappWeb,
    id: 'whatsapp',
    name: 'WhatsApp',
    description: {
      id: 'Chat dan grup WhatsApp lewat WhatsApp Web. Masuk dengan memindai kode QR dari ponsel.',
      en: 'WhatsApp chats and groups via WhatsApp Web. Sign in by scanning the QR code with your phone.',
    },
    keywords: ['wa', 'whatsapp web', 'chat', 'pesan'],
    icon: brandIcon(siWhatsapp),
    capabilities: COMMAND_TYPES,
  },
  {
    // The same web client, so that a business account is easy to find and to tell apart.
    ...whatsappWeb,
    id: 'whatsapp-business',
    name: 'WhatsApp Business',
    shortName: 'WA Business',
    description: {
      id: 'Akun WhatsApp Business lewat WhatsApp Web. Untuk kendali AI, pakai layanan WhatsApp; akun Business juga bisa masuk di sana.',
      en: 'WhatsApp Business accounts via WhatsApp Web. For AI control use the WhatsApp service, which also serves Business accounts.',
    },
    keywords: [
      'wa',
      'wa bisnis',
      'whatsapp bisnis',
      'business',
      'bisnis',
      'cs',
      'customer service',
      'toko',
      'olshop',
      'jualan',
    ],
    icon: brandIcon(siWhatsapp, { badge: { text: 'B', color: '#075e54' } }),
  },
  {
    id: 'telegram',
    name: 'Telegram',
    url: 'https://web.telegram.org/k/',
    description: {
      id: 'Telegram Web (versi K): chat pribadi, grup, dan kanal.',
      en: 'Telegram Web (K version): private chats, groups, and channels.',
    },
    keywords: ['tele', 'tg', 'telegram web', 'versi k', 'web k'],
    icon: brandIcon(siTelegram),
    capabilities: COMMAND_TYPES,
    unread: dom('telegram', { zeroStableMs: TELEGRAM_ZERO_STABLE_MS }),
    loginDetector: 'telegram',
    permissions: CALLS,
    allowedHosts: ['web.telegram.org'],
  },
  {
    // Another page than version K, which the assistant and the sign-in detector cannot read.
    id: 'telegram-a',
    name: 'Telegram Web A',
    shortName: 'Telegram A',
    url: 'https://web.telegram.org/a/',
    description: {
      id: 'Telegram Web (versi A). Untuk kendali AI, pakai layanan Telegram (versi K).',
      en: 'Telegram Web (A version). For AI control use the Telegram service (K version).',
    },
    keywords: ['tele', 'tg', 'telegram web', 'versi a', 'web a', 'webz'],
    icon: brandIcon(siTelegram, { badge: { text: 'A', color: '#1c6ea4' } }),
    unread: dom('telegram-a', { zeroStableMs: TELEGRAM_ZERO_STABLE_MS }),
    permissions: MEETINGS,
    allowedHosts: ['web.telegram.org'],
  },
  {
    id: 'messenger',
    name: 'Messenger',
    url: 'https://www.messenger.com/',
    description: {
      id: 'Chat dan panggilan Facebook Messenger.',
      en: 'Facebook Messenger chats and calls.',
    },
    keywords: ['fb', 'facebook messenger', 'chat', 'pesan'],
    icon: brandIcon(siMessenger),
    unread: dom('messenger'),
    permissions: MEETINGS,
    allowedHosts: [...site('messenger.com'), ...FACEBOOK_HOSTS],
  },
  {
    id: 'instagram',
    name: 'Instagram DM',
    url: 'https://www.instagram.com/direct/inbox/',
    description: {
      id: 'Pesan langsung Instagram. Untuk beranda dan reels, pakai layanan Instagram.',
      en: 'Instagram direct messages. For the feed and reels, use the Instagram service.',
    },
    keywords: ['ig', 'dm', 'direct', 'pesan', 'insta'],
    icon: brandIcon(siInstagram),
    unread: dom('instagram'),
    permissions: MEETINGS,
    allowedHosts: [...INSTAGRAM_HOSTS, ...FACEBOOK_HOSTS],
  },
  {
    id: 'discord',
    name: 'Discord',
    url: 'https://discord.com/app',
    description: {
      id: 'Server, kanal suara, dan pesan langsung Discord.',
      en: 'Discord servers, voice channels, and direct messages.',
    },
    keywords: ['server', 'komunitas', 'gaming', 'voice', 'kanal'],
    icon: brandIcon(siDiscord),
    unread: dom('discord'),
    permissions: MEETINGS,
    allowedHosts: [...site('discord.com'), ...site('discordapp.com')],
  },
  {
    id: 'googlemessages',
    name: 'Google Messages',
    shortName: 'Messages',
    url: 'https://messages.google.com/web/',
    description: {
      id: 'SMS dan RCS dari ponsel Android Anda. Masuk dengan memindai kode QR atau akun Google.',
      en: 'SMS and RCS from your Android phone. Sign in with a QR code or your Google account.',
    },
    keywords: ['sms', 'rcs', 'android', 'pesan'],
    icon: brandIcon(siGooglemessages),
    userAgent: 'firefox',
    unread: titleAny,
    permissions: VOICE,
    allowedHosts: GOOGLE_HOSTS,
  },
  {
    id: 'element',
    name: 'Element',
    url: 'https://app.element.io/',
    allowCustomUrl: true,
    description: {
      id: 'Element untuk Matrix: chat terenkripsi ujung-ke-ujung, ruang, dan panggilan. Bisa memakai server Element/Matrix sendiri.',
      en: 'Element for Matrix: end-to-end encrypted chat, rooms, and calls. Works with your own Element/Matrix server.',
    },
    keywords: ['matrix', 'riot', 'e2ee', 'enkripsi', 'chat', 'self-hosted'],
    icon: brandIcon(siElement),
    unread: titleBracket,
    permissions: MEETINGS,
    allowedHosts: [
      ...site('element.io'),
      ...site('matrix.org'),
      ...OAUTH_GOOGLE,
      ...OAUTH_APPLE,
      ...OAUTH_GITHUB,
      ...OAUTH_GITLAB,
    ],
  },
  {
    id: 'zalo',
    name: 'Zalo',
    url: 'https://chat.zalo.me/',
    description: {
      id: 'Chat dan panggilan Zalo untuk keluarga, teman, dan pelanggan di Vietnam.',
      en: 'Zalo chats and calls with family, friends, and customers in Vietnam.',
    },
    keywords: ['vietnam', 'chat', 'pesan'],
    icon: brandIcon(siZalo),
    unread: titleAny,
    permissions: CALLS,
    allowedHosts: site('zalo.me'),
  },
  {
    id: 'wechat',
    name: 'WeChat',
    url: 'https://web.wechat.com/',
    description: {
      id: 'WeChat untuk web. WeChat tidak mengizinkan semua akun masuk lewat web.',
      en: 'WeChat for web. WeChat does not allow every account to sign in on the web.',
    },
    keywords: ['weixin', 'china', 'tiongkok', 'chat', 'pesan'],
    icon: brandIcon(siWechat),
    unread: titleAny,
    permissions: CLIP,
    // After signing in, the page moves to the web client of the account's region.
    allowedHosts: [
      ...site('wechat.com'),
      ...site('wx.qq.com'),
      ...site('wx2.qq.com'),
      ...site('wx8.qq.com'),
      '*.weixin.qq.com',
    ],
  },
]);
