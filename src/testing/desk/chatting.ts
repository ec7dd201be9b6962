// The built-in chat of a whole application, asked as the window's page does.
import { execFileSync } from 'node:child_process';
import type { Answer, CallArguments } from '../../shared/bridge/message-types';
import type { RequestOf } from '../../shared/bridge/ui-messages';
import type { HvChatPhase } from '../../shared/chat/hvchat-state';
import type { Application } from './application';
import { until } from './private-desktop';
import { invoke } from './two-applications';

type ChatRequest = RequestOf<'chatSession' | 'chatAccounts' | 'chatDrafts'>;
type Value<Channel extends ChatRequest> =
  Extract<Answer<Channel>, { ok: true }> extends { value: infer Given } ? Given : never;

/** For a release the test has no server at hand, and can invite nobody. */
type Chatting = Pick<Application, 'ui' | 'appFolder'> & Partial<Pick<Application, 'server'>>;

export function chatOf(app: Chatting) {
  const ask = <Channel extends ChatRequest>(channel: Channel, ...args: CallArguments<Channel>) =>
    invoke<Answer<Channel>>(app, channel, ...args);
  const accounts = async () => (await ask('hvchat:readAccounts')).accounts;
  const state = (slot: string) => ask('hvchat:readState', slot);

  /** Fails unless the chat answers with success. */
  async function ok<Channel extends ChatRequest>(channel: Channel, ...args: CallArguments<Channel>) {
    const answer = (await ask(channel, ...args)) as { ok?: boolean; value?: Value<Channel> };
    if (!answer.ok) throw new Error(`${channel}: ${JSON.stringify(answer)}`);
    return answer.value!;
  }
  const phase = (slot: string, ...wanted: HvChatPhase[]) =>
    until(async () => wanted.includes((await state(slot)).phase), `the chat to be ${wanted}`, 60_000);

  const engineIds = () =>
    execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
      .split('\n')
      .filter((line) => line.includes(app.appFolder) && line.includes('hvchat-engine'))
      .map((line) => Number.parseInt(line, 10));

  return {
    ask,
    ok,
    accounts,
    state,
    phase,
    /** The slot of the account that the application itself is signed in to. */
    own: async () => (await until(async () => (await accounts())[0], 'the chat account')).slot,
    /** Joins the beta and takes a name. This computer becomes the account's first device. Answers its chat id. */
    async enrol(slot: string, name: string) {
      await phase(slot, 'no_access', 'needs_enroll');
      if ((await state(slot)).phase === 'no_access') await ok('hvchat:joinBeta', slot);
      await phase(slot, 'needs_enroll');
      await ok('hvchat:setDisplayName', slot, name);
      await ok('hvchat:enrollFirst', slot, 'Desk');
      await phase(slot, 'ready');
      return (await state(slot)).accountId!;
    },
    /** Makes an account on the server that may chat; it is not on this computer yet. */
    invite(name: string) {
      const { accounts, chat } = app.server!.server;
      const { id } = accounts.create({ email: `${name.toLowerCase()}@example.org`, name });
      chat.beta.invite(id);
      return id;
    },
    engineIds,
    /** How many engine processes run. */
    engines: () => engineIds().length,
  };
}
