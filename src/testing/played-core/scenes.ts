// The situations in which a plain browser can show the page: open it with ?scene=NAME. Add one for whatever you build.
import {
  siDiscord,
  siGmail,
  siGooglecalendar,
  siInstagram,
  siMattermost,
  siNotion,
  siTelegram,
  siTrello,
  siWhatsapp,
} from 'simple-icons';
import type { SettingsPatch } from '../../shared/app/settings';
import type { Answer } from '../../shared/bridge/message-types';
import type { InvokeChannel } from '../../shared/bridge/ui-messages';
import type { LockStatus } from '../../shared/privacy/lock-status';
import type { NetworkProfile } from '../../shared/privacy/network-profile';
import type { PublicCatalogEntry } from '../../shared/services/catalog';
import type { DownloadItem } from '../../shared/services/download-item';
import type {
  ServiceLoadError,
  ServiceLoadErrorKind,
  ServiceRuntimeState,
  ServiceRuntimeStates,
} from '../../shared/services/runtime-state';
import type { ServiceInstance } from '../../shared/services/service';
import { DEFAULT_SERVICE_APPEARANCE } from '../../shared/services/service-options';
import type { Workspace } from '../../shared/services/workspace';
import { CALLS, DEVICES } from './call-samples';
import { CHAT_SCENES, chatAnswers } from './chat-scenes';
import { EVERY_TEAM_STATE } from './team-samples';

export type Scene = {
  services: readonly ServiceInstance[];
  /**
   * Keyed by the id of the service. A service may be missing here, as the disabled Trello of the
   * everyday scene is.
   */
  states: ServiceRuntimeStates;
  workspaces: readonly Workspace[];
  /**
   * Null when no service is open, as in `home`; otherwise the id of one of `services`.
   */
  activeId: string | null;
  /**
   * Language and theme are laid over this from the address, so setting them in a scene has no
   * effect.
   */
  settings: SettingsPatch;
  lock: Partial<LockStatus>;
  /** Answers to further requests; a function answers in its own time. */
  answers: { [Channel in InvokeChannel]?: Answer<Channel> | Error | (() => Promise<Answer<Channel>>) };
};

/**
 * The part of an icon from `simple-icons` that is used here. `hex` comes without the number sign,
 * which `entry` adds.
 */
type Brand = { title: string; path: string; hex: string };
/**
 * Derives what a service can do from its id and category: only `whatsapp` can send and read, and
 * only the category `messaging` gets the lifecycle `chat`. Instagram is `social` and therefore
 * `ondemand`. The changes come last and win over all of this.
 */
const entry = (
  id: string,
  { title, path, hex }: Brand,
  category: PublicCatalogEntry['category'],
  changes: Partial<PublicCatalogEntry> = {},
): PublicCatalogEntry => ({
  id,
  name: title,
  url: `https://${id}.example/`,
  category,
  icon: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="#${hex}"><path d="${path}"/></svg>`,
  color: `#${hex.toLowerCase()}`,
  description: { id: `${title} di Halvana`, en: `${title} in Halvana` },
  capabilities: id === 'whatsapp' ? ['message.send', 'conversation.read', 'unread.list'] : ['unread.list'],
  allowCustomUrl: false,
  keywords: [],
  lifecycle: category === 'messaging' ? 'chat' : 'ondemand',
  ...changes,
});

/**
 * The order matters to the scene `many`, which uses the first eight entries; one put in among them
 * changes its services. The last two have no address of their own and allow the user to enter one.
 */
export const CATALOG: readonly PublicCatalogEntry[] = [
  entry('whatsapp', siWhatsapp, 'messaging'),
  entry('telegram', siTelegram, 'messaging'),
  entry('discord', siDiscord, 'messaging'),
  entry('instagram', siInstagram, 'social'),
  entry('gmail', siGmail, 'email'),
  entry('google-calendar', siGooglecalendar, 'work', { shortName: 'Calendar' }),
  entry('notion', { ...siNotion, hex: '7d7d7d' }, 'work'),
  entry('trello', siTrello, 'work'),
  entry('mattermost', siMattermost, 'work', { url: '', allowCustomUrl: true }),
  {
    ...entry('custom', { title: 'Layanan kustom', path: '', hex: '7c3aed' }, 'other'),
    url: '',
    allowCustomUrl: true,
    icon: '',
    capabilities: [],
  },
];

const CREATED = '2026-01-05T08:00:00.000Z';

/** The id ends in six hexadecimal digits, as in the real application. */
export const service = (type: string, number: number, changes: Partial<ServiceInstance> = {}): ServiceInstance => {
  // A type that is not in the catalog still gives a service, named after its type and with a
  // stand-by address. The number goes into the id in hexadecimal, so `service('telegram', 12)`
  // becomes `telegram-00000c`.
  const known = CATALOG.find(({ id }) => id === type);
  return {
    id: `${type}-${number.toString(16).padStart(6, '0')}`,
    type,
    name: known?.name ?? type,
    url: known?.url ?? 'https://example.com/',
    enabled: true,
    muted: false,
    showBadge: true,
    zoom: 1,
    ai: { read: false, send: false },
    customUnreadRegex: null,
    createdAt: CREATED,
    workspaceId: null,
    networkProfileId: null,
    adblock: 'default',
    appearance: DEFAULT_SERVICE_APPEARANCE,
    badgeStyle: 'count',
    notificationPreview: 'default',
    snoozeUntil: null,
    iconDataUrl: null,
    ...changes,
  };
};

/**
 * A page that has loaded, is signed in and has nothing unread, unless the changes differ. The id
 * must be that of a service in the same scene.
 */
export const runtime = (id: string, changes: Partial<ServiceRuntimeState> = {}): ServiceRuntimeState => ({
  id,
  status: 'ready',
  unread: 0,
  title: null,
  loggedIn: true,
  canGoBack: true,
  canGoForward: false,
  url: null,
  error: null,
  ...changes,
});

/**
 * Keys each state by its own id, so the key cannot differ from the record; of two with the same id
 * the later one stays.
 */
const statesOf = (states: readonly ServiceRuntimeState[]) =>
  Object.fromEntries(states.map((state) => [state.id, state]));

/**
 * Named, because services refer to this workspace by its id.
 */
const WORK = 'ws-000001';
const workspaces: readonly Workspace[] = [
  { id: WORK, name: 'Toko', icon: 'shopping-bag', color: '#10b981', muted: false, createdAt: CREATED },
  { id: 'ws-000002', name: 'Pribadi', icon: '🌿', color: '#f59e0b', muted: true, createdAt: CREATED },
];

/**
 * The numbers end up in the ids, which the states below and the sample calls spell out as text.
 * Renumbering a service here parts it from them without a type error.
 */
const everydayServices = [
  service('whatsapp', 1, { ai: { read: true, send: true } }),
  service('whatsapp', 2, { name: 'WhatsApp Toko', workspaceId: WORK }),
  service('telegram', 3),
  service('instagram', 4, { workspaceId: WORK }),
  service('gmail', 5),
  service('google-calendar', 6, { muted: true }),
  service('notion', 7),
  service('trello', 8, { enabled: false }),
];

/**
 * The base that the other scenes spread. They share its objects and replace whole fields, so a
 * scene with other services must also give its own `states` and `activeId`.
 */
const everyday: Scene = {
  services: everydayServices,
  states: statesOf([
    runtime('whatsapp-000001', { unread: 3 }),
    runtime('whatsapp-000002', { unread: 128 }),
    runtime('telegram-000003', { unread: 1 }),
    runtime('instagram-000004', { loggedIn: false }),
    runtime('gmail-000005', { status: 'loading' }),
    runtime('google-calendar-000006', { status: 'hibernated', sleepReason: 'idle' }),
    runtime('notion-000007', {
      status: 'error',
      error: { code: 'ERR_INTERNET_DISCONNECTED', message: 'Tidak ada internet', kind: 'offline', retryAt: null },
    }),
  ]),
  workspaces,
  activeId: 'whatsapp-000001',
  settings: {},
  lock: {},
  answers: {},
};

/**
 * The service "Lewat VPN" and the status in the scene `troubles` refer to this profile by its id.
 */
const NETWORK_PROFILE: NetworkProfile = {
  id: 'net-000001',
  name: 'Kantor Jakarta',
  type: 'wireguard',
  host: null,
  port: null,
  username: null,
  hasPassword: false,
  hasWireguardConfig: true,
  wireguard: { address: '10.0.0.2/32', endpoint: 'vpn.example:51820', dns: [] },
  bypass: [],
  timezone: null,
  acceptLanguage: null,
  createdAt: CREATED,
  updatedAt: CREATED,
};

/**
 * Makes the code from the kind, so `offline` gives `ERR_OFFLINE`, unless the changes bring
 * another. The changes apply to the error and not to the state around it. The row "Macet" takes
 * only the error out of this, which leaves that service `ready` as `runtime` sets it.
 */
const failure = (
  kind: ServiceLoadErrorKind,
  changes: Partial<ServiceLoadError> = {},
): Partial<ServiceRuntimeState> => ({
  status: 'error',
  error: { code: `ERR_${kind.toUpperCase()}`, message: '', kind, retryAt: null, ...changes },
});

/** Each is the name of a service and what is the matter with it. */
const TROUBLES: ReadonlyArray<[name: string, state: Partial<ServiceRuntimeState>, service?: Partial<ServiceInstance>]> =
  [
    ['Memuat', { status: 'loading' }],
    ['Nonaktif', {}, { enabled: false }],
    ['Tidur', { status: 'hibernated', sleepReason: 'manual' }],
    ['Belum masuk', { loggedIn: false }],
    ['Luring', failure('offline', { retryAt: new Date(Date.now() + 95_000).toISOString() })],
    ['Lewat VPN', failure('proxy', { retrying: true }), { networkProfileId: NETWORK_PROFILE.id }],
    ['Lewat proxy', failure('system_proxy', { code: 'ERR_PROXY_AUTH_REQUESTED' })],
    ['Macet', { error: { ...failure('unresponsive').error!, since: new Date().toISOString() } }],
    ['Terkunci', { title: 'Rahasia', offHost: 'rahasia.example' }],
    ['Pindah', { transfer: { key: 'a', direction: 'outgoing', mode: 'move' } }],
    ['Dipakai AI', { aiBusy: { type: 'message.send', since: CREATED } }],
    ['Situs lain', { offHost: 'login.tempat-yang-panjang-sekali.akun.example' }],
  ];
/**
 * Takes name and service changes from each row; the state in the middle is skipped here and joined
 * in the scene by position, so both must go through the rows in the same order. A row without a
 * third part changes nothing. The twelfth row becomes `telegram-00000c`.
 */
const troubled = TROUBLES.map(([name, , changes], number) => service('telegram', number + 1, { name, ...changes }));

/**
 * Reckoned from the moment of the call, which for the downloads is when the module loads. The
 * 3,000 minutes of the last download are 50 hours, so it ended more than two days ago.
 */
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

/** One for each way in which a download can go. */
const DOWNLOADS = (
  [
    ['Katalog musim hujan 2026.pdf', { state: 'progressing', finishedAt: null }],
    ['rekaman-rapat.mp4', { state: 'paused', finishedAt: null, totalBytes: 0 }],
    ['Laporan penjualan toko Jakarta Selatan bulan Januari 2026.xlsx', { finishedAt: minutesAgo(2) }],
    ['pemasang-printer.exe', { dangerous: true }],
    ['foto-produk.png', { state: 'cancelled', cancelReason: 'not_visible' }],
    ['cadangan.zip', { state: 'interrupted' }],
    ['presentasi.pptx', { finishedAt: minutesAgo(3_000), sourceHost: null }],
  ] satisfies ReadonlyArray<[filename: string, changes: Partial<DownloadItem>]>
).map(
  ([filename, changes], number): DownloadItem => ({
    id: `download-${number}`,
    filename,
    sourceHost: 'web.whatsapp.com',
    serviceId: 'whatsapp-000001',
    state: 'completed',
    receivedBytes: 3_400_000,
    totalBytes: 8_100_000,
    savePath: `/home/sari/Unduhan/${filename}`,
    startedAt: minutesAgo(number),
    finishedAt: minutesAgo(number),
    ...changes,
  }),
);

/**
 * Goes round the first eight catalog entries, while the number runs on through all types and keeps
 * the ids distinct. The hundredth has index 99, and 99 % 8 is 3, so it is `instagram-000064`.
 */
const many = Array.from({ length: 100 }, (_, number) =>
  service(CATALOG[number % 8]!.id, number + 1, { name: `Layanan ${number + 1}` }),
);

/**
 * The keys are the names that the address may ask for; an unknown name shows `everyday`.
 * `satisfies` checks each scene and still keeps the exact keys, for which the chat scenes need a
 * cast, as `Object.fromEntries` forgets them. Those are spread last, so a chat scene with the name
 * of an earlier one would replace it. The answers of all chat scenes are built when this module
 * loads, whichever is shown, so building a talk must stay cheap.
 */
export const SCENES = {
  everyday,
  /** A single website that the user added. */
  custom: {
    ...everyday,
    services: [service('custom', 1, { name: 'Intranet' })],
    states: statesOf([runtime('custom-000001')]),
    activeId: 'custom-000001',
  },
  /** Just installed. */
  empty: { ...everyday, services: [], states: {}, workspaces: [], activeId: null },
  home: { ...everyday, activeId: null },
  /** One service for each thing that can be the matter. */
  troubles: {
    ...everyday,
    services: troubled,
    states: statesOf(TROUBLES.map(([, state], number) => runtime(troubled[number]!.id, state))),
    activeId: troubled[0]!.id,
    lock: { configured: true, lockedServices: troubled.filter(({ name }) => name === 'Terkunci').map(({ id }) => id) },
    answers: {
      'network:list': [NETWORK_PROFILE],
      'network:statuses': {
        [NETWORK_PROFILE.id]: {
          profileId: NETWORK_PROFILE.id,
          state: 'error',
          serviceIds: [],
          error: { code: 'handshake', message: 'Server VPN tidak menjawab.' },
          lastTest: null,
        },
      },
    },
  },
  many: {
    ...everyday,
    services: many,
    states: statesOf(many.map(({ id }, n) => runtime(id, { unread: n % 7 }))),
    activeId: many[0]!.id,
  },
  /** Every state of team access, for an owner and for a member. */
  teams: { ...everyday, answers: { 'team:status': EVERY_TEAM_STATE } },
  /** Somebody who has no services, but belongs to teams. */
  teamMember: {
    ...everyday,
    services: [],
    states: {},
    workspaces: [],
    activeId: null,
    answers: { 'team:status': EVERY_TEAM_STATE },
  },
  downloads: { ...everyday, answers: { 'downloads:list': DOWNLOADS } },
  calls: { ...everyday, answers: { 'calls:status': CALLS, 'media:devices:names': DEVICES } },
  locked: { ...everyday, lock: { configured: true, locked: true, method: 'pin', pinLength: 6 } },
  /** Stays at the start screen for the eight seconds that the page waits. */
  starting: { ...everyday, answers: { 'downloads:list': () => new Promise(() => {}) } },
  /** The core does not tell whether it is locked. */
  unreadableLock: { ...everyday, answers: { 'lock:status': new Error('berkas rusak') } },
  ...(Object.fromEntries(
    Object.entries(CHAT_SCENES).map(([name, chat]) => [
      name,
      { ...everyday, activeId: null, answers: chatAnswers(chat) },
    ]),
  ) as Record<keyof typeof CHAT_SCENES, Scene>),
} satisfies Record<string, Scene>;
