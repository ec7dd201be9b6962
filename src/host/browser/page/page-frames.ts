// All frames of one page, those in other processes too, and code that runs in them.

import type { Frame, Page, Unsubscribe } from '../../api';
import { createEndings } from '../../endings';
import type { ProtocolTarget } from '../protocol/protocol';
import { toCoreAddress } from '../shell/page-addresses';

export type FrameFact = {
  id: string;
  parentId?: string;
  url: string;
  urlFragment?: string;
  securityOrigin?: string;
  unreachableUrl?: string;
};
type FrameTree = { frame: FrameFact; childFrames?: FrameTree[] };
/** Without either, code runs in the page's own world of the top frame. */
type Context = { contextId?: number; uniqueContextId?: string };
type FrameRecord = {
  frame: Frame;
  target: ProtocolTarget;
  parentId: string | null;
  url: string;
  origin: string;
  isGone: boolean;
  /** Execution contexts of the present document, by the name of their world; "" is the page's own. */
  worlds: Map<string, string>;
};

export type PageFrames = ReturnType<typeof createPageFrames>;

const HOST_WORLD = 'host';

export function createPageFrames({
  page,
  schemes,
  readProcessId,
}: {
  page: () => Page;
  schemes: ReadonlySet<string>;
  readProcessId: (target: ProtocolTarget) => number;
}) {
  const records = new Map<string, FrameRecord>();
  let mainId = '';

  function add(id: string, parentId: string | null, target: ProtocolTarget): FrameRecord {
    const known = records.get(id);
    if (known) {
      known.target = target; // it moved into another process
      return known;
    }
    const record: FrameRecord = {
      target,
      parentId,
      url: '',
      origin: 'null',
      isGone: false,
      worlds: new Map(),
      frame: createFrame(id, () => record),
    };
    records.set(id, record);
    return record;
  }

  function createFrame(id: string, record: () => FrameRecord): Frame {
    return Object.freeze({
      nodeId: id,
      get parent() {
        const { parentId } = record();
        return parentId === null ? null : (records.get(parentId)?.frame ?? null);
      },
      get page() {
        return page();
      },
      get url() {
        return record().url;
      },
      get origin() {
        return record().origin;
      },
      get processId() {
        return readProcessId(record().target);
      },
      get isDetached() {
        return record().isGone;
      },
      get isDestroyed() {
        return record().isGone || record().target.isGone;
      },
      get framesBelow() {
        return listBelow(id);
      },
      async run(code: string) {
        return evaluate(record(), code, await findOwnWorld(id, record()));
      },
      async runIsolated(world: number, code: string) {
        return evaluate(record(), code, await findIsolatedWorld(id, record(), `world-${world}`));
      },
      async reload() {
        await evaluate(record(), 'location.reload()', await findOwnWorld(id, record()));
        return true;
      },
    });
  }

  function listBelow(id: string): Frame[] {
    const children = [...records.entries()].filter(([, { parentId, isGone }]) => parentId === id && !isGone);
    return children.flatMap(([childId, { frame }]) => [frame, ...listBelow(childId)]);
  }

  async function findOwnWorld(id: string, record: FrameRecord): Promise<Context> {
    if (record.isGone) throw new Error('the frame is gone');
    const uniqueContextId = record.worlds.get('');
    if (uniqueContextId === undefined && id !== record.target.id) throw new Error('the frame has no document yet');
    return { uniqueContextId };
  }

  async function findIsolatedWorld(frameId: string, record: FrameRecord, worldName: string): Promise<Context> {
    if (record.isGone) throw new Error('the frame is gone');
    const known = record.worlds.get(worldName);
    if (known !== undefined) return { uniqueContextId: known };
    const options = { frameId, worldName, grantUniveralAccess: false };
    const made = await record.target.send('Page.createIsolatedWorld', options);
    return { contextId: made.executionContextId };
  }

  async function evaluate({ target }: FrameRecord, expression: string, context: Context): Promise<unknown> {
    const options = { expression, ...context, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = await target.send('Runtime.evaluate', options);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  async function evaluateIn(frameId: string, code: string, world: string): Promise<unknown> {
    const record = records.get(frameId);
    if (!record) throw new Error('the frame is gone');
    return evaluate(record, code, await findIsolatedWorld(frameId, record, world));
  }

  /** The child frame whose element is the active one in this frame. */
  async function findFocusedIn(frameId: string): Promise<string | null> {
    const record = records.get(frameId);
    if (!record) return null;
    const context = await findIsolatedWorld(frameId, record, HOST_WORLD);
    const { result } = await record.target.send('Runtime.evaluate', {
      expression: 'document.activeElement',
      ...context,
    });
    if (result.objectId === undefined || !/frame/i.test(result.className ?? '')) return null;
    const { node } = await record.target.send('DOM.describeNode', { objectId: result.objectId });
    return node.frameId ?? null;
  }

  function markGone(id: string) {
    for (const [childId, { parentId }] of records) if (parentId === id) markGone(childId);
    const record = records.get(id);
    if (record) record.isGone = true;
    records.delete(id);
  }

  return Object.freeze({
    get mainFrame() {
      return records.get(mainId)?.frame ?? null;
    },
    get mainFrameId() {
      return mainId;
    },
    listIds: () => [...records.keys()],
    parentIdOf: (frameId: string) => records.get(frameId)?.parentId ?? null,
    find: (frameId: string) => records.get(frameId)?.frame ?? null,
    targetOf: (frameId: string) => records.get(frameId)?.target ?? null,
    worldOf: (frameId: string, world: string) => records.get(frameId)?.worlds.get(world) ?? null,
    evaluate: evaluateIn,
    /** The top frame, in a world of the host's own. */
    ask: (code: string) => evaluateIn(mainId, code, HOST_WORLD),
    /** The innermost frame in which the page has a field chosen, whether or not it has the focus now. */
    async findFocused(): Promise<string | null> {
      let found: string | null = null;
      for (let frameId: string | null = mainId; frameId !== null; ) {
        frameId = await findFocusedIn(frameId).catch(() => null); // it has gone meanwhile
        found = frameId ?? found;
      }
      return found;
    },
    navigated({ id, parentId, url, securityOrigin }: FrameFact, target: ProtocolTarget) {
      const record = add(id, parentId ?? records.get(id)?.parentId ?? null, target);
      record.url = toCoreAddress(url, schemes);
      record.origin = readOrigin(record.url, securityOrigin);
    },
    /** Follows a target's frames from now on. `parentId` is that of a cross-site frame's own target. */
    follow(target: ProtocolTarget, parentId: string | null): Unsubscribe {
      if (parentId === null) mainId = target.id;
      add(target.id, parentId, target);
      // Their short numbers begin anew in each process, so that a late farewell could hit the wrong one.
      const contexts = new Map<string, { frameId: string; world: string }>();
      const forget = (uniqueId: string) => {
        const { frameId = '', world = '' } = contexts.get(uniqueId) ?? {};
        const worlds = records.get(frameId)?.worlds;
        if (worlds?.get(world) === uniqueId) worlds.delete(world);
        contexts.delete(uniqueId);
      };
      const endings = createEndings();
      endings.add(
        target.on('Runtime.executionContextCreated', ({ context }) => {
          const { frameId = '', isDefault = false } = context.auxData ?? {};
          if (!isDefault && context.name === '') return; // one of the browser's own, and not the page's
          const world = isDefault ? '' : context.name;
          contexts.set(context.uniqueId, { frameId, world });
          add(frameId, records.get(frameId)?.parentId ?? null, target).worlds.set(world, context.uniqueId);
        }),
        target.on('Runtime.executionContextDestroyed', ({ executionContextUniqueId }) =>
          forget(executionContextUniqueId),
        ),
        target.on('Runtime.executionContextsCleared', () => [...contexts.keys()].forEach(forget)),
        target.on('Page.frameAttached', ({ frameId, parentFrameId }) => add(frameId, parentFrameId, target)),
        target.on('Page.frameDetached', ({ frameId, reason }) => {
          if (reason !== 'swap') markGone(frameId); // "swap": it goes on in another process
        }),
        target.onGone(() => {
          if (records.get(target.id)?.target === target) markGone(target.id);
        }),
      );
      return () => {
        endings.endAll();
      };
    },
    clear() {
      for (const id of [...records.keys()]) markGone(id);
    },
  });
}

export type { FrameTree };

function readOrigin(url: string, securityOrigin?: string): string {
  if (!URL.canParse(url)) return 'null';
  const { protocol, host, origin } = new URL(url);
  if (origin !== 'null') return origin;
  // Schemes of our own pages have an origin too, which URL does not know.
  return securityOrigin?.startsWith('https:') && host ? `${protocol}//${host}` : 'null';
}
