// Music, translation, and any other website.
import { siDeepl, siGoogletranslate, siSpotify, siYoutubemusic } from 'simple-icons';
import { defineEntries } from '../define-entries';
import { GOOGLE_HOSTS, OAUTH_APPLE, OAUTH_FACEBOOK, OAUTH_GOOGLE, site, YOUTUBE_HOSTS } from '../host-sets';
import { brandIcon, globeIcon } from '../icon-drawing';
import { CLIP, MEDIA_PLAYBACK, VOICE } from '../permission-sets';
import { noUnread, titlePrefix } from '../unread-strategies';

export const OTHER = defineEntries('other', [
  {
    id: 'spotify',
    name: 'Spotify',
    url: 'https://open.spotify.com/',
    description: {
      id: 'Spotify Web Player. Pemutaran butuh Widevine DRM; bila lagu tidak bisa diputar, gunakan aplikasi Spotify.',
      en: 'Spotify Web Player. Playback requires Widevine DRM; if songs do not play, use the Spotify app.',
    },
    keywords: ['musik', 'music', 'lagu', 'podcast'],
    icon: brandIcon(siSpotify),
    lifecycle: 'ondemand',
    unread: noUnread,
    permissions: MEDIA_PLAYBACK,
    allowedHosts: [...site('spotify.com'), ...OAUTH_GOOGLE, ...OAUTH_FACEBOOK, ...OAUTH_APPLE],
  },
  {
    id: 'youtube-music',
    name: 'YouTube Music',
    url: 'https://music.youtube.com/',
    description: {
      id: 'Lagu dan daftar putar YouTube Music.',
      en: 'YouTube Music songs and playlists.',
    },
    keywords: ['ytm', 'musik', 'music', 'lagu', 'playlist'],
    icon: brandIcon(siYoutubemusic),
    lifecycle: 'ondemand',
    userAgent: 'firefox',
    unread: noUnread,
    permissions: MEDIA_PLAYBACK,
    allowedHosts: [...YOUTUBE_HOSTS, ...GOOGLE_HOSTS],
  },
  {
    id: 'google-translate',
    name: 'Google Translate',
    shortName: 'Translate',
    url: 'https://translate.google.com/',
    description: {
      id: 'Terjemahkan teks, dokumen, dan ucapan.',
      en: 'Translate text, documents, and speech.',
    },
    keywords: ['google terjemahan', 'terjemah', 'translate', 'bahasa'],
    icon: brandIcon(siGoogletranslate),
    lifecycle: 'ondemand',
    userAgent: 'firefox',
    unread: noUnread,
    permissions: VOICE,
    allowedHosts: GOOGLE_HOSTS,
  },
  {
    id: 'deepl',
    name: 'DeepL',
    url: 'https://www.deepl.com/translator',
    description: {
      id: 'Penerjemah DeepL untuk teks dan dokumen.',
      en: 'DeepL Translator for text and documents.',
    },
    keywords: ['terjemah', 'translate', 'penerjemah', 'bahasa'],
    icon: brandIcon(siDeepl),
    lifecycle: 'ondemand',
    unread: noUnread,
    permissions: CLIP,
    allowedHosts: [...site('deepl.com'), ...OAUTH_GOOGLE, ...OAUTH_APPLE],
  },
  {
    id: 'custom',
    name: 'Layanan kustom',
    shortName: 'Kustom',
    url: '',
    allowCustomUrl: true,
    description: {
      id: 'Situs web apa pun. Jumlah unread dibaca dari judul halaman (bisa diatur dengan regex); ikon dan nama diambil otomatis dari situsnya.',
      en: 'Any website. The unread count is read from the page title (configurable with a regex); the icon and name are taken from the site automatically.',
    },
    keywords: ['situs', 'website', 'web', 'url', 'lainnya', 'other', 'self-hosted', 'intranet'],
    icon: globeIcon('#7c3aed'),
    // An unknown site should find itself in a browser: hidden in the background, so that it signs idle users out.
    defaultPageVisibility: 'browser',
    defaultOpenLinks: 'inside',
    unread: titlePrefix,
    permissions: [],
    allowedHosts: [],
  },
]);
