// How a feature takes part in every service view without the views knowing it.
import type { Page, Session } from '../../../../host/api';
import { isRecord } from '../../../../shared/base/identifiers';
import type { ServiceDefinition } from '../../../../shared/services/catalog';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { WebRequestMux } from '../requests/request-mux';

export type HookContext = {
  readonly instance: ServiceInstance;
  /** Absent for a type that the catalog does not know. */
  readonly definition: ServiceDefinition | undefined;
  readonly partition: string;
  readonly session: Session;
  readonly webRequest: WebRequestMux;
  /** Stops the service's view because its network route is gone: the page must not go on without it. */
  failClosed(networkCode: string): void;
};
export type PageHookContext = HookContext & { readonly page: Page };

/** Steps whose answer is a promise are waited for, within a time limit; `onSession` before anything is loaded. */
export type FeatureHook = {
  /** "network" is special: its failures always stop the view. */
  readonly name: string;
  /** Once for each storage session. Any failure keeps the service from loading. */
  onSession?(context: HookContext): unknown;
  /** Once for each view, before its first load. */
  onView?(context: PageHookContext): unknown;
  /** Before the page is loaded again for the user, or because its network route had failed. It is loaded in any case. */
  onReload?(context: PageHookContext): unknown;
  /** For each new document; not waited for. */
  onDomReady?(context: PageHookContext): unknown;
  /** For each popup, before its first load; not waited for. */
  onPopup?(context: PageHookContext): unknown;
  /** Exactly true: the service's page must load again. No context: the service was never opened in this run. */
  onInstanceChanged?(previous: ServiceInstance, next: ServiceInstance, context: HookContext | undefined): unknown;
  onViewDestroyed?(serviceId: string): unknown;
  onInstanceRemoved?(serviceId: string): unknown;
  /** The user reloads the service. */
  onUserRetry?(serviceId: string): unknown;
};

export type HookStage = 'session' | 'view' | 'change';
export type HookFailureKind = 'proxy' | 'generic';
export const NETWORK_SETUP_FAILED = 'NETWORK_SETUP_FAILED';
export const HOOK_SETUP_FAILED = 'HOOK_SETUP_FAILED';

/** A feature could not be set up, so the service's page must not load. */
export class HookFailure extends Error {
  override readonly name = 'HookFailure';

  constructor(
    readonly hook: string,
    readonly kind: HookFailureKind,
    readonly stage: HookStage,
    /** Of a network failure: what went wrong, such as "auth". */
    readonly networkCode: string | null = null,
  ) {
    super(`kait ${hook} gagal (${stage})`);
  }

  /** The code of the service's error. */
  get failureCode() {
    return this.kind === 'proxy' ? NETWORK_SETUP_FAILED : HOOK_SETUP_FAILED;
  }
}

const NETWORK_CODE = /^[a-z_]{1,32}$/;

/** Another feature than "network" can fail for want of a route too; its error then says so. */
export const isNetworkFailure = (hook: string, error: unknown) =>
  hook === 'network' || (error instanceof Error && 'code' in error && error.code === NETWORK_SETUP_FAILED);

export function hookFailureOf(hook: string, stage: HookStage, error: unknown): HookFailure {
  if (!isNetworkFailure(hook, error)) return new HookFailure(hook, 'generic', stage);
  const code = isRecord(error) ? error['networkCode'] : null;
  return new HookFailure(hook, 'proxy', stage, typeof code === 'string' && NETWORK_CODE.test(code) ? code : null);
}
