// What the vendor sets for every desktop, in topics. Each topic has a version that only grows.
import { createEvent } from '../../shared/base/event';
import type { Frame } from '../frame/frame';

export type GlobalTopics = {
  chat_beta: { accounts_max: number; quota_open: boolean };
  desktop_updates: { min_supported_version: string; latest: Record<'win32' | 'linux' | 'darwin', string | null> };
  features: Record<'live_view' | 'team' | 'calls' | 'calls_push', boolean>;
};
export type TopicVersions = Record<string, number>;
export type ConfigurationChange = { topics: TopicVersions } & (
  | { scope: 'global' }
  | { scope: 'install'; installId: string }
);
export type Configuration = ReturnType<typeof createConfiguration>;

const DEFAULTS: GlobalTopics = {
  chat_beta: { accounts_max: 5, quota_open: true },
  desktop_updates: { min_supported_version: '0.0.0', latest: { win32: null, linux: null, darwin: null } },
  features: { live_view: false, team: true, calls: false, calls_push: false },
};
const FIRST_VERSIONS: TopicVersions = { chat_beta: 1, desktop_updates: 1, features: 1 };

export function createConfiguration({ database, clock, onError }: Frame) {
  const changed = createEvent<ConfigurationChange>(onError);

  const read = () => ({ ...DEFAULTS, ...database.readValue<Partial<GlobalTopics>>('topics') });
  const globalVersions = () => ({ ...FIRST_VERSIONS, ...database.readValue<TopicVersions>('versions') });
  const installVersions = (installId: string) => database.readValue<TopicVersions>(`versions:${installId}`) ?? {};

  function raise(name: string, versions: TopicVersions, topic: string) {
    const topics = { [topic]: Math.max(clock.now(), (versions[topic] ?? 0) + 1) };
    database.writeValue(name, { ...versions, ...topics });
    return topics;
  }

  return Object.freeze({
    read,
    globalVersions,
    /** All three scopes, as one installation sees them. No topic belongs to the account yet. */
    versionsFor: (installId: string) => ({
      global: globalVersions(),
      account: {},
      install: installVersions(installId),
    }),
    /** For example `change('desktop_updates', { min_supported_version: '9.0.0' })`. */
    change<Topic extends keyof GlobalTopics>(topic: Topic, patch: Partial<GlobalTopics[Topic]>) {
      const topics = database.atomically(() => {
        database.writeValue('topics', {
          ...database.readValue<object>('topics'),
          [topic]: { ...read()[topic], ...patch },
        });
        return raise('versions', globalVersions(), topic);
      });
      changed.emit({ scope: 'global', topics });
    },
    noteChatLoginsChanged(installId: string) {
      const topics = raise(`versions:${installId}`, installVersions(installId), 'chat_logins');
      changed.emit({ scope: 'install', installId, topics });
    },
    onChange: changed.on,
  });
}
