// hvchat-engine: the keys, the encrypted history and the link to the relay of one chat account. The core starts it and
// talks to it over its standard input and output (see shared/chat/engine-protocol.ts).
import * as v from 'valibot';
import { type EngineMethod, type EngineParams, HVCHAT_ENGINE_PARAMS } from '../../shared/chat/engine-protocol';
import { openCorePipe } from './core-pipe';
import { type Engine, startEngine } from './engine';
import { EngineError } from './engine-error';

declare const ENGINE_VERSION: string;

let engine: Engine | null = null;
let isExiting = false;
const core = openCorePipe({
  input: process.stdin,
  output: process.stdout,
  answer,
  onEnd: () => exit(0),
  onFault: fail,
});

const codeOf = (error: unknown) => String((error as { code?: unknown } | null)?.code);
const isDamage = (error: unknown) => codeOf(error).startsWith('SQLITE_CORRUPT');

function answer(method: EngineMethod, raw: unknown) {
  const params = v.safeParse(HVCHAT_ENGINE_PARAMS[method], raw);
  if (!params.success)
    throw new EngineError('invalid_argument', { field: String(params.issues[0].path?.[0].key ?? 'params') });
  if (method === 'init') return init(params.output as EngineParams<'init'>);
  if (method === 'shutdown') return void setImmediate(exit, 0);
  if (!engine) throw new EngineError('not_ready');
  return engine.call(method, params.output);
}

function init(params: EngineParams<'init'>) {
  if (engine) throw new EngineError('busy', { detail: 'already_open' });
  try {
    engine = startEngine(params, core);
  } catch (error) {
    throw isDamage(error) ? new EngineError('db_key_rejected') : error;
  }
  return { protocol: 1, engine_version: ENGINE_VERSION, identity: engine.identity };
}

function exit(status: number) {
  isExiting = true;
  try {
    engine?.stop();
  } finally {
    engine = null;
    process.stdout.write('', () => process.exit(status));
  }
}

/** What is in memory may no longer be what is on the disk. The core starts a new engine, which reads the disk. */
function fail(error: unknown) {
  if (isExiting) return; // work that was under way finds the store closed
  const code = codeOf(error);
  const kind = isDamage(error)
    ? 'store_damaged'
    : code.startsWith('SQLITE_')
      ? 'store_failed'
      : code === 'addon_integrity'
        ? code
        : 'internal_error';
  // The core keeps only the first line out of these for its log.
  console.error(`error: ${kind}\n${(error as Error)?.stack}`);
  core.emit('event.fatal', { class: kind });
  exit(1);
}

process.on('uncaughtException', fail);
