// The account's one encrypted SQLite file. What a transaction wrote is on the disk when it returns.
import { chmodSync, closeSync, existsSync, mkdirSync, openSync, renameSync, rmSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import Sqlite from 'better-sqlite3-multiple-ciphers';
import { EngineError } from '../engine-error';
import { findCheckedAddon } from './sqlite-addon';
import { TABLES } from './tables';

export type Store = ReturnType<typeof openStore>;
type Value = string | number | Uint8Array | null;

export function openStore(file: string, keyHex: string, accountId: string) {
  const nativeBinding = findCheckedAddon();
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  const wasJournalSetAside = setAsideForeignJournal(file);
  closeSync(openSync(file, 'a', 0o600)); // SQLite gives its journal the same mode
  chmodSync(file, 0o600);

  const sqlite = new Sqlite(file, { nativeBinding });
  const statements = new Map<string, Sqlite.Statement<Value[]>>();

  function prepared(sql: string) {
    let statement = statements.get(sql);
    if (!statement) statements.set(sql, (statement = sqlite.prepare<Value[]>(sql)));
    return statement;
  }
  const get = <Row>(sql: string, ...values: Value[]) => (prepared(sql).get(...values) as Row | undefined) ?? null;
  const run = (sql: string, ...values: Value[]) => void prepared(sql).run(...values);
  const transaction = sqlite.transaction((work: () => unknown) => work());
  const atomically = <T>(work: () => T) => (sqlite.inTransaction ? work() : (transaction.immediate(work) as T));

  /** One named value, which is read once and written through. */
  function value<T>(name: string, initial: T) {
    const row = get<{ json: string }>('SELECT json FROM named_values WHERE name = ?', name);
    let current: T = row ? JSON.parse(row.json) : initial;
    return Object.freeze({
      get: () => current,
      set(next: T) {
        run('REPLACE INTO named_values VALUES (?, ?)', name, JSON.stringify(next));
        current = next;
      },
    });
  }

  try {
    unlock(sqlite, keyHex);
    atomically(() => {
      migrate(sqlite);
      const owner = value<string | null>('account', null);
      if (owner.get() === null) owner.set(accountId);
      if (owner.get() !== accountId) throw new EngineError('identity_mismatch');
    });
  } catch (error) {
    sqlite.close();
    throw (error as { code?: string }).code === 'SQLITE_NOTADB' ? new EngineError('db_key_rejected') : error;
  }

  return Object.freeze({
    wasJournalSetAside,
    get,
    all: <Row>(sql: string, ...values: Value[]) => prepared(sql).all(...values) as Row[],
    /** Nothing may be written until the last row is read, or the loop is left. */
    each: <Row>(sql: string, ...values: Value[]) => prepared(sql).iterate(...values) as IterableIterator<Row>,
    run,
    atomically,
    value,
    close: () => void sqlite.close(),
  });
}

/** SQLite would play it into the new database, or delete it. */
function setAsideForeignJournal(file: string) {
  const hasDatabase = existsSync(file) && statSync(file).size > 0;
  if (hasDatabase || !existsSync(`${file}-wal`)) return false;
  renameSync(`${file}-wal`, `${file}-wal.quarantined-${Date.now()}`);
  rmSync(`${file}-shm`, { force: true });
  return true;
}

function unlock(sqlite: Sqlite.Database, keyHex: string) {
  sqlite.pragma(`key="raw:${keyHex}"`);
  for (const setting of ['journal_mode = WAL', 'synchronous = FULL', 'secure_delete = ON', 'temp_store = MEMORY']) {
    sqlite.pragma(setting);
  }
}

function migrate(sqlite: Sqlite.Database) {
  const done = sqlite.pragma('user_version', { simple: true }) as number;
  for (const step of TABLES.slice(done)) sqlite.exec(step);
  if (done < TABLES.length) sqlite.pragma(`user_version = ${TABLES.length}`);
}
