// The seams inside the host: what the parts that drive the browser hand to each other.
import type {
  App,
  CaptureChoice,
  Frame,
  Headers,
  Page,
  PageMessage,
  RequestFilter,
  Session,
  Unsubscribe,
} from '../api';
import type { RequestAnswer, RequestAsked } from '../in-page/request-questions';
import type { MediaKind } from './media/media-rights';
import type { Command, CommandAnswer, CommandParams, EventName, EventParams } from './protocol/protocol-words';

/** One debugging session: a view's page, a cross-site frame, a worker, the shell page or the browser itself. */
export type Target = {
  readonly id: string;
  readonly kind: 'browser' | 'shell' | 'page' | 'frame' | 'worker' | 'other';
  readonly isGone: boolean;
  /** Fails when the target is gone. Commands of one target start in the order of the calls. */
  send<Name extends Command>(method: Name, ...params: CommandParams<Name>): Promise<CommandAnswer<Name>>;
  on<Name extends EventName>(method: Name, listener: (params: EventParams<Name>) => void): Unsubscribe;
  onGone(listener: () => void): Unsubscribe;
};

export type DocumentRequest = { frameId: string; url: string; isRedirect: boolean; isPosted: boolean };

/** Who stands behind a target, as far as it is known when a request or question arrives. */
export type TargetOwner = {
  page: Page | null;
  /** By the browser's own frame id. */
  frame(frameId: string): Frame | null;
  /** Asked first for each paused request of a document. False: fail it with "Aborted", which leaves the old page as it is. */
  mayLoadDocument(request: DocumentRequest): boolean | Promise<boolean>;
  /** Tells the target which browser it is, and its languages. Without this, the partition does. */
  introduce?(target: Target): void;
  /** Right before the page's loads are stopped, since their connections are gone. */
  noteCutOff?(): void;
};

/** What a storage partition does with each target that belongs to it, before the target may run. */
export type PartitionSetup = {
  prepare(target: Target, owner: TargetOwner): Promise<void>;
  /** For a page's new service worker: its script is asked for before the worker itself can be told its languages. */
  speakForWorker(worker: Target): void;
  /** For service workers and shared workers, at each start and each stop. */
  workerGuard: {
    begin(worker: Target, about: { address: string; isShared: boolean; close: () => void }): void;
    end(worker: Target): void;
    /** Takes any session of the worker. */
    whenBegun(worker: Target): Promise<void>;
  };
  /** From a prepared page that is still blank: all later requests of the partition pass the router unasked. */
  logIn(blankPage: Target): Promise<void>;
};

export type AskedRequests = 'none' | 'all' | RequestFilter;

/** What a storage partition needs from the browser. */
export type PartitionBrowser = {
  /** A blank page in that partition, not prepared: the protocol's cookie commands need a live page. */
  openKeeper(partition: string): Promise<{ id: number; target: Target; close(): Promise<void> }>;
  /** All targets of that partition that live now. */
  targets(partition: string): readonly Target[];
  /** Settles when views can be opened. */
  whenReady(): Promise<void>;
  /** The browser's own session: it reports all downloads. Only after `whenReady`. */
  root(): Target;
  /** Which requests the embedding elements of that `partition` attribute bring to `askRequest`. */
  setRequestsAsked(attribute: string, asked: AskedRequests): void;
  /** Through `clearData` of an embedding element: the protocol reaches the HTTP cache of the wrong partition. */
  clearData(partition: string, kinds: readonly string[]): Promise<void>;
};

/** All storage partitions together: what the browser's side needs of them (src/host/partition). */
export type Partitions = {
  /** The router listens from now on; the browser gets this as its one proxy. */
  start(): Promise<{ proxyServer: string }>;
  /** Always the same object for one name. */
  session(partition: string): Session;
  setup(partition: string): PartitionSetup;
  /** Why an address really failed, since the browser only saw its proxy close a connection. */
  loadFailure(partition: string, address: string): { code: number; description: string } | null;
  /**
   * From the embedding element's `permissionrequest`; may take minutes. "download" is always yes: it is asked when it begins.
   * A yes to "media" is the kinds that the page may use.
   */
  askPermission(
    partition: string,
    request: { page: Page | null; permission: string; url: string; isMainFrame: boolean },
  ): Promise<boolean | readonly MediaKind[]>;
  /** For the frame that sent this message: first the permission, then what it gets to see. */
  askCapture(message: PageMessage): Promise<CaptureChoice | null>;
  /** How names are looked up for connections that no proxy makes. */
  setHostResolver: App['setHostResolver'];
  lookup: App['lookup'];
  /** The core's questions about requests, for a WebSocket. Always answers. */
  askSocket(
    partition: string,
    socket: { page: Page; url: string; headers: Headers },
  ): Promise<{ cancel?: boolean; headers?: Headers }>;
  /** The same for a request of a page that can carry a body. */
  askRequest(page: Page, request: RequestAsked): Promise<RequestAnswer>;
  stop(): Promise<void>;
};

export type SiteFile = { type: string; body: Uint8Array };

/** The files of the shell app, which the router serves at `address` to the browser alone, without a login. */
export type ShellFiles = {
  address: string; // "http://localhost:45123": nothing listens there
  read(path: string): SiteFile | null;
};

/** The page that draws a window and holds its views. Its functions stand in src/host/in-page: see desktop-functions.ts. */
export type ShellPage = {
  /** Waits until the page is there; arguments and answer are copied as JSON. */
  call<Result = void>(name: string, ...args: readonly unknown[]): Promise<Result>;
  on(event: string, listener: (payload: never) => void): Unsubscribe;
};

/**
 * A service worker's target does not say whose it is, but its cookies do: the browser's side keeps this one in each
 * partition, in memory. It is nobody's cookie: leave it out wherever cookies are listed, changed or cleared.
 */
export const MARKER_COOKIE = {
  name: 'partition',
  url: 'https://partition-marker.invalid/',
  domain: 'partition-marker.invalid',
};
