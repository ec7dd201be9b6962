// Serves the application's own pages from the folder of built pages, and nothing from outside it.
import { readFile, realpath } from 'node:fs/promises';
import { isAbsolute, join, relative } from 'node:path';
import type { App, Headers, SchemeRequest, SchemeResponse, Session } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import { isHtml, mimeFor } from './content-types';
import { APP_ORIGIN, APP_SCHEME, ENCODER_SITE, type PageSite, UI_SITE } from './page-sites';
import { resolvePageRequest } from './resolve-page-request';

export type PageServerOptions = {
  /** The folder with index.html, liveview.html, picker.html and their assets. */
  rootFolder: string;
  log: Logger;
};

/** Once, before the browser runs. */
export const registerAppSchemePrivileges = (app: Pick<App, 'registerPageScheme'>) => app.registerPageScheme(APP_SCHEME);

/** An empty page for end-to-end tests that need no user interface. */
export const BLANK_PAGE_URL = `${APP_ORIGIN}/__e2e__/blank.html`;
/**
 * Served with the same headers as a built page: the address ends in .html, so the content policy
 * applies here too.
 */
const BLANK_PAGE =
  '<!doctype html><html lang="id"><head><meta charset="utf-8"><title>Halvana (uji)</title></head><body></body></html>';

/** The pages of the main window and of the picker windows; `session` is the application's own. */
export function handleAppProtocol(
  session: Pick<Session, 'handleScheme'>,
  { hasBlankPage, ...options }: PageServerOptions & { hasBlankPage: boolean },
): void {
  const serve = createPageServer(UI_SITE, options);
  const blankPage = () => ({
    status: 200,
    headers: headersFor(UI_SITE, mimeFor(BLANK_PAGE_URL)),
    body: Buffer.from(BLANK_PAGE),
  });
  // The address must match exactly. With the flag off it goes to the page server like any other,
  // and its extension keeps it from being answered with index.html.
  session.handleScheme(APP_SCHEME, (request) =>
    hasBlankPage && request.url === BLANK_PAGE_URL ? blankPage() : serve(request),
  );
}

/** The live view's encoder page; `session` is the encoder's own partition. */
export function handleLiveViewProtocol(session: Pick<Session, 'handleScheme'>, options: PageServerOptions): void {
  session.handleScheme(APP_SCHEME, createPageServer(ENCODER_SITE, options));
}

/**
 * Error codes that mean the address names no file. EISDIR comes from reading a folder, such as
 * "assets". Any other code, for example EACCES, is passed on and ends as a 500.
 */
const NO_SUCH_FILE: ReadonlySet<string> = new Set(['ENOENT', 'ENOTDIR', 'EISDIR', 'ENAMETOOLONG']);

export function createPageServer(site: PageSite, { rootFolder, log }: PageServerOptions) {
  // Holds the promise, not its result, so requests that arrive together share one lookup.
  let realRoot: Promise<string> | null = null;

  /** The folder's own path without links; a failure is not remembered, so the next request tries again. */
  function findRealRoot(): Promise<string> {
    realRoot ??= realpath(rootFolder).catch((error) => {
      realRoot = null;
      throw error;
    });
    return realRoot;
  }

  // Gives the bytes, or a word saying why there are none; serve tells the two apart by typeof. A
  // root folder that does not exist counts as 'missing' too, since its lookup is inside the same
  // try.
  async function readPageFile(path: string): Promise<Uint8Array | 'missing' | 'outside'> {
    try {
      const root = await findRealRoot();
      // Links are followed before the check, so a link in the folder is judged by where it leads.
      // The root has to be a real path as well: if it were itself a link, its files would appear
      // to lie outside.
      const file = await realpath(join(root, path));
      if (!isInside(root, file)) return 'outside';
      return await readFile(file);
    } catch (error) {
      if (NO_SUCH_FILE.has((error as NodeJS.ErrnoException).code ?? '')) return 'missing';
      throw error;
    }
  }

  async function serve({ url, method }: SchemeRequest): Promise<SchemeResponse> {
    const resolved = resolvePageRequest(site, url, method);
    if ('status' in resolved) return refuse(resolved.status);
    let { path } = resolved;
    let body = await readPageFile(path);
    // On the UI site a missing "settings/general" is answered with index.html, while a missing
    // "logo.png" stays a 404. A path found 'outside' never gets the page instead.
    if (body === 'missing' && resolved.mayBeInnerAddress) {
      // The path changes along with the body, because the content type is taken from it;
      // "settings/general" would give application/octet-stream.
      path = 'index.html';
      body = await readPageFile(path);
    }
    if (typeof body === 'string') return refuse(404);
    const headers = headersFor(site, mimeFor(path));
    // HEAD reads the file as well, so its status and headers equal those of GET.
    return { status: 200, headers, body: method === 'HEAD' ? new Uint8Array() : body };
  }

  // Whatever serve throws is logged and becomes a 500, so the session's handler gets a response
  // even then.
  return async (request: SchemeRequest): Promise<SchemeResponse> => {
    try {
      return await serve(request);
    } catch (err) {
      log.error('permintaan app:// gagal', { host: site.host, err });
      return refuse(500);
    }
  };
}

function isInside(folder: string, path: string): boolean {
  // The way is empty for the folder itself, starts with ".." for a place above or beside it, and
  // is absolute on Windows when the path is on another drive.
  const way = relative(folder, path);
  return way !== '' && !way.startsWith('..') && !isAbsolute(way);
}

function headersFor(site: PageSite, contentType: string): Headers {
  const headers: Array<readonly [string, string]> = [
    ['content-type', contentType],
    ['x-content-type-options', 'nosniff'],
    ['cache-control', 'no-cache'],
    ['cross-origin-resource-policy', 'same-origin'],
  ];
  if (isHtml(contentType)) {
    headers.push(
      ['content-security-policy', site.contentPolicy],
      ['x-frame-options', 'DENY'],
      ['referrer-policy', 'no-referrer'],
    );
  }
  return headers;
}

const REFUSALS = { 400: 'Bad request', 404: 'Not found', 405: 'Method not allowed', 500: 'Internal error' } as const;

/**
 * The body depends on the status alone, so neither the path nor an error's text reaches the page.
 */
function refuse(status: keyof typeof REFUSALS): SchemeResponse {
  return {
    status,
    headers: [
      ['content-type', 'text/plain; charset=utf-8'],
      ['x-content-type-options', 'nosniff'],
    ],
    body: Buffer.from(REFUSALS[status]),
  };
}
