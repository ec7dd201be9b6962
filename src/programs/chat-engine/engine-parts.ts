// Puts the engine's parts together.
import type { EngineParams } from '../../shared/chat/engine-protocol';
import type { CorePipe } from './core-pipe';
import { EngineError } from './engine-error';
import { type ComebackNotes, createComebacks } from './groups/comebacks';
import { createEntryReader } from './groups/entry-reader';
import { createGroups } from './groups/groups';
import { createInbox } from './groups/inbox';
import { createKeyPackages } from './groups/key-packages';
import { createMembership } from './groups/membership';
import { createOutbox } from './groups/outbox';
import { createPoster } from './groups/poster';
import { createUpkeep } from './groups/upkeep';
import { createChronicle } from './history/chronicle';
import { createConditions } from './history/conditions';
import { createConversations } from './history/conversations';
import { createIdentityNotices } from './history/identity-notices';
import { createMemberContents } from './history/member-contents';
import { createMessages } from './history/messages';
import { createNews, type News } from './history/news';
import { openPreferences } from './history/preferences';
import { createViews } from './history/views';
import { createAccountDevices } from './identity/account-devices';
import { type ContactChange, createDirectory } from './identity/directory';
import { createLinkOffer } from './identity/link-offer';
import { createOwnDevice } from './identity/own-device';
import { RelayLink } from './relay/relay-link';
import { createSteps } from './steps';
import { openStore } from './store/store';

export type Parts = ReturnType<typeof assembleParts>;

export function assembleParts(
  { db_path, db_key_hex, account_id: accountId, endpoint }: EngineParams<'init'>,
  core: CorePipe,
) {
  const store = openStore(db_path, db_key_hex, accountId);
  const relay = new RelayLink(endpoint, core);
  const steps = createSteps(round);
  const news: News = createNews({
    emit: core.emit,
    viewConversation: (id) => views.conversation(id),
    viewMessage(conversationId, id) {
      const message = messages.find(conversationId, id);
      return message && views.message(message);
    },
  });

  const directory = createDirectory({ accountId, store, relay, onChange: onContactChange });
  const own = createOwnDevice({ accountId, store, relay, directory, getToken: core.getToken, onReplaced });
  const linkOffer = createLinkOffer({ accountId, store, relay, own, emit: news.emit });
  const devices = createAccountDevices({ accountId, store, relay, directory, own, emit: news.emit });

  const groups = createGroups(store, directory);
  const keyPackages = createKeyPackages({ store, relay, own, directory });
  const outbox = createOutbox(store, steps.askForRound);

  const preferences = openPreferences(store);
  const messages = createMessages(store, news);
  const conversations = createConversations({ store, messages, news });
  const conditions = createConditions({ store, groups, outbox, messages, news });
  const contents = createMemberContents({
    accountId,
    directory,
    groups,
    conversations,
    messages,
    preferences,
    news,
  });
  const chronicle = createChronicle({
    accountId,
    store,
    own,
    groups,
    keyPackages,
    outbox,
    conversations,
    messages,
    conditions,
    contents,
  });
  const views = createViews({ accountId, relay, directory, groups, conversations, messages, preferences });
  const notices = createIdentityNotices({ directory, groups, messages, conditions, news });

  const unreachable = new Map<string, string>();
  const comebackNotes: ComebackNotes = { strayIds: new Set(), underway: new Map() };
  const readEntry = createEntryReader({ own, directory, keyPackages, outbox, comebacks: comebackNotes });
  const inbox = createInbox({
    store,
    relay,
    directory,
    groups,
    keyPackages,
    readEntry,
    chronicle,
    conditions,
    comebacks: comebackNotes,
    onAccountNews,
  });
  const comebacks = createComebacks({ notes: comebackNotes, relay, own, groups, inbox, conditions });
  const poster = createPoster({ store, relay, groups, inbox, outbox, conversations, chronicle, conditions });
  const upkeep = createUpkeep({
    own,
    directory,
    groups,
    keyPackages,
    outbox,
    poster,
    comebacks,
    conditions,
    unreachable,
  });
  const membership = createMembership({
    accountId,
    own,
    directory,
    groups,
    conversations,
    keyPackages,
    inbox,
    outbox,
    poster,
    upkeep,
  });

  function onContactChange(change: ContactChange): void {
    if (change.accountId === accountId) devices.noteChange(change);
    notices.noteChange(change);
  }

  function onAccountNews(changedId?: string): void {
    for (const [deviceId, ownerId] of unreachable)
      if (!changedId || ownerId === changedId) unreachable.delete(deviceId);
  }

  /** The history stays; the groups knew the device by keys that it no longer has. */
  function onReplaced(): void {
    for (const { id } of groups.live()) conditions.change(id, { end: 'removed' });
    keyPackages.dropAll();
  }

  async function round(): Promise<boolean> {
    if (relay.state !== 'connected') return false;
    await linkOffer.look();
    if (!relay.login) return false;
    const hasRead = await inbox.catchUp();
    return (await upkeep.tendAll()) || hasRead;
  }

  /** A step that needs the relay, and all that has happened there. */
  async function online<Result>(step: () => Result | Promise<Result>): Promise<Result> {
    if (!relay.hasEnded) await relay.connect();
    return steps.run(async () => {
      if (!relay.login) throw new EngineError('not_connected');
      steps.askForRound();
      await inbox.catchUp();
      return step();
    });
  }

  return Object.freeze({
    accountId,
    store,
    relay,
    steps,
    online,
    news,
    directory,
    own,
    linkOffer,
    devices,
    groups,
    outbox,
    membership,
    preferences,
    conversations,
    messages,
    views,
    notices,
  });
}
