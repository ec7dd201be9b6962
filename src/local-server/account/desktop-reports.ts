// What desktops put on record with the account: consents, and the diagnostics that their people opted in to.
import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { isoTime } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { Locale, listOf, matching, ServiceName, Time } from '../frame/rules';

export const ConsentRule = v.object({
  kind: v.picklist(['wa_send_risk', 'wa_new_contacts']),
  text_version: matching(/^[a-z0-9-]{1,32}$/),
  locale: Locale,
  text_sha256: matching(/^[0-9a-f]{64}$/),
  service: ServiceName,
  account: ServiceName,
  accepted_at: Time,
});
export const DiagnosticsRule = v.object({ events: listOf(v.looseObject({ kind: v.string() }), 50) });

type Consent = v.InferOutput<typeof ConsentRule>;
type Diagnostic = v.InferOutput<typeof DiagnosticsRule>['events'][number];
type Kind = 'consent' | 'diagnostic';
export type DesktopReports = ReturnType<typeof createDesktopReports>;

const KEPT_OF_EACH_KIND = 500;

export function createDesktopReports({ database, clock }: Frame) {
  database.migrate('desktop_reports', [
    `CREATE TABLE desktop_reports (
      accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, kind TEXT NOT NULL, json TEXT NOT NULL)`,
  ]);

  function add(accountId: string, kind: Kind, records: object[]) {
    database.atomically(() => {
      for (const record of records)
        database.insert('desktop_reports', { accountId, kind, json: JSON.stringify(record) });
      const sql = `DELETE FROM desktop_reports WHERE rowid IN (
        SELECT rowid FROM desktop_reports WHERE accountId = ? AND kind = ? ORDER BY rowid DESC LIMIT -1 OFFSET ?)`;
      database.run(sql, accountId, kind, KEPT_OF_EACH_KIND);
    });
  }

  function read<Report>(accountId: string, kind: Kind): Report[] {
    const sql = 'SELECT json FROM desktop_reports WHERE accountId = ? AND kind = ? ORDER BY rowid';
    return database.all<{ json: string }>(sql, accountId, kind).map(({ json }) => JSON.parse(json));
  }

  return Object.freeze({
    addConsent(accountId: string, consent: Consent) {
      const recorded = { id: randomUUID(), ...consent, recorded_at: isoTime(clock.now()) };
      add(accountId, 'consent', [recorded]);
      return recorded;
    },
    consentsOf: (accountId: string) => read<Consent & { id: string; recorded_at: string }>(accountId, 'consent'),
    addDiagnostics: (accountId: string, events: Diagnostic[]) => add(accountId, 'diagnostic', events),
    diagnosticsOf: (accountId: string) => read<Diagnostic>(accountId, 'diagnostic'),
  });
}
