// What the palette can do, apart from opening services.
import {
  Activity,
  BellOff,
  Bot,
  Download,
  Gauge,
  House,
  Keyboard,
  Lock,
  Moon,
  Network,
  Plus,
  RefreshCw,
  RotateCw,
  Search,
  Settings2,
  ShieldCheck,
  Sparkles,
  Sun,
} from 'lucide-react';
import { lockNow } from '../../logic/actions/lock';
import { activateService, serviceAction } from '../../logic/actions/services';
import { toggleAiMaster, toggleDoNotDisturb } from '../../logic/actions/settings';
import {
  openActivity,
  openAddService,
  openDownloads,
  openFind,
  openSettings,
  toggleShortcuts,
  toggleTasks,
} from '../../logic/dialogs/dialog-store';
import { canFindInPage } from '../../logic/model/can-find';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { isServiceLocked, selectActiveService } from '../../state/store/selectors';
import { bilingualTexts, commandItem, type PaletteContext, type PaletteItem } from './palette-item';

/**
 * Builds the palette's rows for actions and tools. Each command is a set of details that goes to
 * commandItem together with a group and the context, and its type is read off that function so the
 * two cannot drift apart. Labels, disabled marks and the choice of rows follow the app state in
 * the context, so a changed state needs a new call. Choosing a row leads to the dialog store or to
 * an action, whose promise is not waited for.
 */
type Command = Parameters<typeof commandItem>[2];

/**
 * Depends on no state, so it is made once. The entries do not say that they open a dialog:
 * actionItems adds this to all of them, and another user of the list would have to do the same.
 */
const SETTINGS_COMMANDS: readonly Command[] = [
  {
    value: 'action:settings',
    key: 'settings',
    icon: <Settings2 />,
    shortcut: 'settings',
    onSelect: () => openSettings(),
  },
  {
    value: 'action:ai-settings',
    key: 'aiSettings',
    icon: <Sparkles />,
    words: ['pairing', 'hub'],
    onSelect: () => openSettings('ai'),
  },
  {
    value: 'action:network',
    key: 'networkSettings',
    icon: <Network />,
    words: ['proxy', 'default proxy', 'vpn', 'wireguard', 'socks'],
    onSelect: () => openSettingsAt('network'),
  },
  {
    value: 'action:privacy',
    key: 'privacySettings',
    icon: <ShieldCheck />,
    words: ['adblock', 'iklan', 'ads', 'webrtc'],
    onSelect: () => openSettingsAt('privacy'),
  },
  {
    value: 'action:sync',
    key: 'syncSettings',
    icon: <RefreshCw />,
    words: ['sync', 'backup', 'cadangan'],
    onSelect: () => openSettingsAt('sync'),
  },
];

/**
 * Gives one row for each enabled service that is hibernated and not in a transfer. A service
 * without a state yet is left out. The id in the value keeps two services of the same name apart.
 */
const wakeItems = ({ app, translator }: PaletteContext): PaletteItem[] =>
  app.services
    .filter(({ id, enabled }) => enabled && app.states[id]?.status === 'hibernated' && !app.states[id].transfer)
    .map(({ id, name, type }) => ({
      group: 'actions',
      value: `wake:${id}`,
      label: translator.t('palette.actions.wake', { name }),
      keywords: [
        name,
        type,
        ...bilingualTexts('palette.actions.wakeKeyword'),
        ...['wake', 'bangunkan', 'tidur', 'sleep'],
      ],
      icon: <Sun />,
      // No opensDialog here, so the palette closes before the service is woken.
      onSelect: () => void serviceAction('services:wake', id),
    }));

/**
 * Rows that depend on the active service are treated in two ways: the way home is left out without
 * one, while find, reload and hibernate stay in the list but disabled.
 */
export function actionItems(context: PaletteContext): PaletteItem[] {
  const { app } = context;
  const command = (details: Command) => commandItem('actions', context, details);
  const active = selectActiveService(app);
  // Empty when no service is active, and also when the active one has no state yet.
  const activeState = active && app.states[active.id];
  // Comparing with true turns a missing service into a plain false. A missing state does not count
  // against the service: enabled, unlocked and without an entry in states, it is reachable.
  const isReachable = active?.enabled === true && !isServiceLocked(app, active.id) && !activeState?.transfer;
  // Picks the label alone. The toggle below gets no target value, so the label must come from
  // fresh state to tell what a press will do.
  const isQuiet = app.settings.doNotDisturb.enabled;
  const isAiOn = app.settings.ai.enabled;

  return [
    ...(active
      ? [command({ value: 'action:home', key: 'home', icon: <House />, onSelect: () => void activateService(null) })]
      : []),
    command({
      value: 'action:add',
      key: 'addService',
      icon: <Plus />,
      opensDialog: true,
      onSelect: () => openAddService(),
    }),
    command({
      value: 'action:find',
      key: 'find',
      icon: <Search />,
      words: ['find', 'search', 'cari'],
      shortcut: 'find',
      disabled: !active || !canFindInPage(app, active.id),
      onSelect: openFind,
    }),
    command({
      value: 'action:lock',
      key: 'lock',
      icon: <Lock />,
      words: ['lock', 'kunci', 'pin'],
      shortcut: 'lock',
      // Without a configured lock there is nothing to lock with, so the row leads to the lock's
      // place in the privacy settings.
      onSelect: () => (app.lock.configured ? void lockNow() : openSettingsAt('privacy', 'privacy.lock')),
    }),
    ...SETTINGS_COMMANDS.map((details) => command({ ...details, opensDialog: true })),
    command({
      value: 'action:dnd',
      key: isQuiet ? 'dndOff' : 'dndOn',
      otherKey: isQuiet ? 'dndOn' : 'dndOff',
      icon: <BellOff />,
      words: ['dnd'],
      onSelect: () => void toggleDoNotDisturb(),
    }),
    command({
      value: 'action:ai-toggle',
      key: isAiOn ? 'aiPause' : 'aiResume',
      icon: <Bot />,
      onSelect: () => void toggleAiMaster(),
    }),
    command({
      value: 'action:reload',
      key: 'reload',
      icon: <RotateCw />,
      shortcut: 'reload-service',
      disabled: !isReachable,
      // The row is disabled without an active service, but the type of active does not know that,
      // so it is checked here again.
      onSelect: () => void (active && serviceAction('services:reload', active.id)),
    }),
    command({
      value: 'action:hibernate',
      key: 'hibernate',
      icon: <Moon />,
      words: ['hibernate', 'hibernasi', 'sleep', 'tidur'],
      disabled: !isReachable || activeState?.status === 'hibernated',
      // Disabled too when the service already sleeps. If it is reachable otherwise, wakeItems
      // offers the opposite row for it.
      onSelect: () => void (active && serviceAction('services:hibernate', active.id)),
    }),
    ...wakeItems(context),
    command({
      value: 'action:activity',
      key: 'activity',
      icon: <Activity />,
      opensDialog: true,
      onSelect: () => openActivity(),
    }),
  ];
}

/**
 * All tools open a dialog, so the mark is set here once. It comes after the details and would
 * override one given there.
 */
export function toolItems(context: PaletteContext): PaletteItem[] {
  const command = (details: Command) => commandItem('tools', context, { ...details, opensDialog: true });
  return [
    command({
      value: 'tool:tasks',
      key: 'tasks',
      icon: <Gauge />,
      words: ['task', 'cpu', 'memory', 'ram', 'memori'],
      shortcut: 'task-manager',
      onSelect: toggleTasks,
    }),
    command({
      value: 'tool:downloads',
      key: 'downloads',
      icon: <Download />,
      words: ['download', 'unduh'],
      shortcut: 'downloads',
      onSelect: openDownloads,
    }),
    command({
      value: 'tool:shortcuts',
      key: 'shortcuts',
      icon: <Keyboard />,
      words: ['keyboard', 'shortcut', 'hotkey', 'pintasan', 'help', 'bantuan'],
      shortcut: 'shortcuts-help',
      onSelect: toggleShortcuts,
    }),
  ];
}
