// Tests only: the installed Chromium with the shell app and bare views, as little as the partitions need of it.
import { spawn } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import type { PartitionBrowser, ShellFiles, Target, TargetOwner } from '../browser/target';

const MANIFEST = {
  name: 'Partition test',
  version: '1.0.0',
  id: '/',
  scope: '/',
  start_url: '/',
  display: 'standalone',
  isolated_storage: true,
  icons: [{ src: '/icon.png', sizes: '144x144', type: 'image/png', purpose: 'any' }],
  permissions_policy: {
    'cross-origin-isolated': ['self'],
    'controlled-frame': ['self'],
    camera: ['*'],
    microphone: ['*'],
  },
};
const PAGE = `<!doctype html><title>Test</title><link rel="manifest" href="/.well-known/manifest.webmanifest">
<style>controlledframe{position:fixed;inset:0;border:0;display:block}</style>`;
const ICON = PNG.sync.write(new PNG({ width: 144, height: 144 }));

export const testShellFiles: ShellFiles = {
  address: 'http://localhost:45123',
  read(path) {
    if (path === '/') return { type: 'text/html', body: Buffer.from(PAGE) };
    if (path === '/icon.png') return { type: 'image/png', body: ICON };
    if (!path.endsWith('.webmanifest')) return null;
    return { type: 'application/manifest+json', body: Buffer.from(JSON.stringify(MANIFEST)) };
  },
};

export type TestView = {
  target: Target;
  show(address: string): Promise<void>;
  run<Result = unknown>(code: string): Promise<Result>;
  close(): Promise<void>;
};
type Message = {
  id?: number;
  method: string;
  params: never;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
};
type Evaluation = { result: { value?: unknown }; exceptionDetails?: { exception?: { description?: string } } };

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function until<Value>(read: () => Promise<Value> | Value): Promise<NonNullable<Value>> {
  for (let tries = 0; tries < 2_000; tries++) {
    const value = await read();
    if (value) return value;
    await pause(10);
  }
  throw new Error('waited in vain');
}

/** Partitions need a browser before one runs: it is started later, with `launch`. */
export function createTestBrowser({ profile }: { profile: string }) {
  const waiting = new Map<number, (message: Message) => void>();
  const listeners = new Set<(message: Message) => void>();
  let write: (text: string) => void = () => {};
  let lastId = 0;
  let viewCount = 0;
  let shell: Target;
  let announceReady = () => {};
  const ready = new Promise<void>((resolve) => {
    announceReady = resolve;
  });

  function createTarget(kind: Target['kind'], sessionId?: string): Target {
    const gone = new Set<() => void>();
    let isGone = false;
    const target: Target = {
      id: sessionId ?? 'browser',
      kind,
      get isGone() {
        return isGone;
      },
      send<Result>(method: string, params: object = {}) {
        return new Promise<Result>((resolve, reject) => {
          if (isGone) return reject(new Error('target is gone'));
          const id = ++lastId;
          waiting.set(id, ({ result, error }) => {
            error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result as Result);
          });
          return write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
        });
      },
      on(method, listener) {
        const hear = (message: Message) => {
          if (message.method === method && message.sessionId === sessionId) listener(message.params);
        };
        listeners.add(hear);
        return () => void listeners.delete(hear);
      },
      onGone(listener) {
        gone.add(listener);
        return () => void gone.delete(listener);
      },
    };
    listeners.add(({ method, params }) => {
      if (method !== 'Target.detachedFromTarget' || (params as { sessionId: string }).sessionId !== sessionId) return;
      isGone = true;
      for (const listener of gone) listener();
    });
    return target;
  }

  const root = createTarget('browser');
  const readTargets = async () =>
    (
      await root.send<{ targetInfos: Array<{ targetId: string; type: string; url: string }> }>('Target.getTargets', {
        filter: [{}],
      })
    ).targetInfos;
  const attach = async (targetId: string) =>
    createTarget(
      'page',
      (await root.send<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true })).sessionId,
    );

  async function run<Result>(target: Target, expression: string): Promise<Result> {
    const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails } = await target.send<Evaluation>('Runtime.evaluate', options);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
    return result.value as Result;
  }

  /** `prepare` is called while the view still shows nothing. */
  async function openView(
    partition: string,
    prepare = async (_target: Target, _frameId: string) => {},
  ): Promise<TestView> {
    const id = `view${++viewCount}`;
    const known = new Set((await readTargets()).map(({ targetId }) => targetId));
    await run(
      shell,
      `{
      const view = Object.assign(document.createElement('controlledframe'), { id: '${id}' });
      view.setAttribute('partition', '${partition}');
      view.addEventListener('permissionrequest', (event) => { event.preventDefault(); event.request.allow(); });
      document.body.append(view);
      view.src = 'about:blank';
    }`,
    );
    const { targetId } = await until(async () =>
      (await readTargets()).find((target) => target.type === 'webview' && !known.has(target.targetId)),
    );
    const target = await attach(targetId);
    await target.send('Page.enable');
    await prepare(target, targetId);
    return {
      target,
      async show(address) {
        const loaded = new Promise<void>((resolve) => {
          const end = target.on('Page.frameStoppedLoading', () => {
            end();
            resolve();
          });
        });
        await run(shell, `void (document.getElementById('${id}').src = ${JSON.stringify(address)})`);
        await Promise.race([loaded, pause(5_000)]);
      },
      run: (code) => run(target, code),
      async close() {
        await run(shell, `document.getElementById('${id}').remove()`);
        await until(() => target.isGone);
      },
    };
  }

  const browser: PartitionBrowser = {
    async openKeeper(partition) {
      const { target, close } = await openView(partition);
      return { target, close };
    },
    targets: () => [],
    whenReady: () => ready,
    root: () => root,
    async clearData(partition, kinds) {
      const types = JSON.stringify(Object.fromEntries(kinds.map((kind) => [kind, true])));
      await run(shell, `document.querySelector('[partition="${partition}"]').clearData({ since: 0 }, ${types})`);
    },
  };

  return {
    browser,
    createTarget,
    openView,
    shellRun: (code: string) => run(shell, code),
    async launch(proxyServer: string, onInstalled: (origin: string) => void) {
      const isRoot = process.getuid?.() === 0;
      const chromium = spawn(
        process.env['HV_BROWSER'] ?? 'chromium',
        [
          ...(isRoot ? ['--no-sandbox', '--test-type'] : []),
          ...['--no-first-run', '--no-startup-window', '--remote-debugging-pipe', '--enable-devtools-pwa-handler'],
          '--enable-features=IsolatedWebApps,IsolatedWebAppDevMode,ControlledFrame',
          ...['--disable-component-update', '--disable-sync', '--use-fake-device-for-media-stream'],
          ...[`--user-data-dir=${profile}`, `--proxy-server=${proxyServer}`, '--proxy-bypass-list=<-loopback>'],
          `--install-isolated-web-app-from-url=${testShellFiles.address}`,
        ],
        { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
      );
      const [, , , input, output] = chromium.stdio as unknown as [
        null,
        null,
        null,
        NodeJS.WritableStream,
        NodeJS.ReadableStream,
      ];
      write = (text) => void input.write(text);
      let received = '';
      output.setEncoding('utf8').on('data', (text: string) => {
        const parts = (received + text).split('\0');
        received = parts.pop() ?? '';
        for (const part of parts) {
          const message: Message = JSON.parse(part);
          if (message.id === undefined) for (const listener of [...listeners]) listener(message);
          else waiting.get(message.id)?.(message);
        }
      });
      const origin = await until(() => findShellOrigin(profile));
      onInstalled(origin);
      for (const name of ['camera', 'microphone']) {
        await root.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin });
      }
      await root.send('PWA.launch', { manifestId: `${origin}/` });
      const page = await until(async () =>
        (await readTargets()).find(({ type, url }) => type === 'app' && url.startsWith(origin)),
      );
      shell = await attach(page.targetId);
      await until(() => run(shell, `document.readyState === 'complete'`).catch(() => false));
      announceReady();

      return async function close() {
        const ended = new Promise((resolve) => chromium.once('exit', resolve));
        root.send('Browser.close').catch(() => {});
        await Promise.race([ended, pause(5_000)]);
        chromium.kill('SIGKILL');
      };
    },
  };
}

/** An owner that knows only the view's own top frame. */
export function ownerOf(topFrameId: string): TargetOwner {
  return {
    page: null,
    frame: (frameId) => (frameId === topFrameId ? ({ nodeId: frameId, parent: null, url: '' } as never) : null),
    mayLoadDocument: () => true,
  };
}

function findShellOrigin(profile: string): string | undefined {
  const folder = join(profile, 'Default', 'Sync Data', 'LevelDB');
  if (!existsSync(join(profile, 'Default', 'Web Applications', 'Manifest Resources'))) return undefined;
  for (const name of readdirSync(folder)) {
    const [found] = readFileSync(join(folder, name), 'latin1').match(/isolated-app:\/\/[a-z0-9]{56}/) ?? [];
    if (found) return found;
  }
  return undefined;
}
