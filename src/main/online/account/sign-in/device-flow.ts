// Signs in through the person's browser: shows a code, opens the portal, and asks until somebody has decided there.
import type { DeviceLogin } from '../../../../shared/online/account-state';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { AccountContext } from '../account-context';
import type { DeviceAuthStart } from '../api/wire-formats';
import type { ApiFailure, ApiResult } from '../api-result';
import { isDeviceUrl, isDeviceVerificationUrl } from '../portal/portal-addresses';
import { describeFailure } from '../session/tokens';
import type { PollStep } from './poll-step';

export type DeviceFlowState<Code> =
  | { name: 'idle' | 'starting' }
  | { name: 'polling'; login: DeviceLogin; offline: boolean }
  | { name: 'failed'; code: Code };
/** Without a code it was cancelled. */
export type StartOutcome<Code> = { ok: true; login: DeviceLogin } | { ok: false; code: Code | null };

export type DeviceFlowDeps<Tokens, Code> = {
  askForCode: () => Promise<ApiResult<DeviceAuthStart>>;
  redeem: (deviceCode: string) => Promise<ApiResult<Tokens>>;
  judgeStart: (failure: ApiFailure) => Code;
  judgePoll: (failure: ApiFailure, intervalMs: number) => PollStep<Code>;
  appOrigin: string;
  /** Answers whether it opened. */
  openBrowser: (address: string) => Promise<boolean>;
  onState: (state: DeviceFlowState<Code>) => void;
  /** The flow is idle again when this is called. */
  onSuccess: (answer: { data: Tokens; serverDateMs: number | null }) => void;
  /** For tokens that came after a cancellation. */
  onLate?: (tokens: Tokens) => void;
};

export function createDeviceFlow<Tokens, Code extends string>(
  { timers, now, log }: Pick<AccountContext, 'timers' | 'now' | 'log'>,
  deps: DeviceFlowDeps<Tokens, Code | 'server' | 'expired'>,
) {
  type Failure = Code | 'server' | 'expired';
  const { askForCode, redeem, judgeStart, judgePoll, appOrigin, openBrowser, onState, onSuccess, onLate } = deps;
  const timer = createTimerSlot(timers);
  let state: DeviceFlowState<Failure> = { name: 'idle' };
  /** Answers of an earlier generation are dropped. */
  let generation = 0;
  let starting: Promise<StartOutcome<Failure>> | null = null;

  function enter(next: DeviceFlowState<Failure>) {
    state = next;
    onState(next);
  }

  function fail(code: Failure): StartOutcome<Failure> {
    log.info('login berhenti', { reason: code });
    enter({ name: 'failed', code });
    return { ok: false, code };
  }

  async function begin(): Promise<StartOutcome<Failure>> {
    const run = ++generation;
    enter({ name: 'starting' });
    const result = await askForCode();
    if (run !== generation) return { ok: false, code: null };
    if (!result.ok) {
      log.warn('login gagal dimulai', describeFailure(result));
      return fail(judgeStart(result));
    }
    const { data } = result;
    const login: DeviceLogin = {
      userCode: data.user_code,
      verificationUri: data.verification_uri,
      verificationUriComplete: data.verification_uri_complete,
      expiresAt: new Date(now() + data.expires_in * 1_000).toISOString(),
      intervalS: data.interval,
      browserOpened: false,
    };
    if (
      !isDeviceUrl(login.verificationUri, appOrigin) ||
      !isDeviceVerificationUrl(login.verificationUriComplete, appOrigin, login.userCode)
    ) {
      log.error('alamat verifikasi berada di luar origin dasbor');
      return fail('server');
    }
    timer.set(data.interval * 1_000, () => poll(data.device_code, data.interval * 1_000));
    enter({ name: 'polling', login, offline: false });
    return showPortal(login);
  }

  async function showPortal(before: DeviceLogin): Promise<StartOutcome<Failure>> {
    const run = generation;
    const login = { ...before, browserOpened: await openBrowser(before.verificationUriComplete) };
    if (run === generation && state.name === 'polling') enter({ ...state, login });
    return { ok: true, login };
  }

  async function poll(deviceCode: string, intervalMs: number) {
    const run = generation;
    if (state.name !== 'polling') return;
    if (now() >= Date.parse(state.login.expiresAt)) return void fail('expired');
    const result = await redeem(deviceCode);
    if (run !== generation) return void (result.ok && onLate?.(result.data));
    if (result.ok) {
      state = { name: 'idle' }; // not told: nobody must see a moment of being signed out
      return onSuccess(result);
    }
    const step = judgePoll(result, intervalMs);
    if ('fail' in step) return void fail(step.fail);
    timer.set(step.waitMs, () => poll(deviceCode, step.intervalMs));
    enter({ ...state, offline: step.offline });
  }

  function dispose() {
    generation++;
    timer.cancel();
  }

  return Object.freeze({
    state: () => state,
    active: () => state.name === 'starting' || state.name === 'polling',
    /** While a code is shown, only the browser is opened again. */
    start(): Promise<StartOutcome<Failure>> {
      if (state.name === 'polling') return showPortal(state.login);
      if (state.name !== 'starting' || !starting) starting = begin();
      return starting;
    },
    cancel() {
      dispose();
      if (state.name !== 'idle') enter({ name: 'idle' });
    },
    dispose,
  });
}
