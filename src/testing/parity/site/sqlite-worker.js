// Counts the visits in SQLite, on both of its ways into the private file system.
import startSqlite from '/library/@sqlite.org/sqlite-wasm/dist/index.mjs';

function countVisit(database) {
  database.exec('create table if not exists visits (n); insert into visits values (1)');
  const count = database.selectValue('select count(*) from visits');
  database.close();
  return count;
}

async function countVisits() {
  const sqlite = await startSqlite();
  const pool = await sqlite.installOpfsSAHPoolVfs();
  return [countVisit(new pool.OpfsSAHPoolDb('/pooled.db')), countVisit(new sqlite.oo1.OpfsDb('/plain.db'))];
}
countVisits().then(postMessage, (error) => postMessage(`fails: ${error.message}`));
