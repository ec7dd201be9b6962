import assert from 'node:assert/strict';
import * as v from 'valibot';
import { test } from 'vitest';
import {
  DesktopTelemetryEventSchema,
  type TelemetryHeader,
  type TelemetryInput,
  toTelemetryEvent,
} from './telemetry-contract';

const header: TelemetryHeader = {
  at: '2026-01-02T03:04:05Z',
  session_id: '0f8fad5b-d9cb-469f-a165-70867728950e',
  app_version: '1.2.3',
  platform: 'linux',
  arch: 'x64',
  os_version: '6.1',
  channel: 'latest',
};
const gone = { reason: 'crashed', exit_code: 139 };

const cases: Array<[string, object, string[]]> = [
  ['a crashed page', { kind: 'renderer_gone', ...gone, service_type: 'whatsapp' }, []],
  ['a crashed page of nothing', { kind: 'renderer_gone', ...gone }, ['service_type: field wajib']],
  [
    'a crash that tells too much',
    { kind: 'gpu_gone', ...gone, service_type: 'whatsapp' },
    ['service_type: field tidak boleh untuk jenis ini'],
  ],
  [
    "one of the user's services",
    { kind: 'renderer_gone', ...gone, service_type: 'whatsapp-0a1b2c' },
    ['service_type: id instance tidak boleh dikirim'],
  ],
  ['a refused release', { kind: 'update_rejected', reason: 'expired', target_version: '1.2.4' }, []],
  [
    'the reason of another kind',
    { kind: 'child_gone', ...gone, reason: 'banner', child_type: 'Utility' },
    ['reason: reason tidak dikenal untuk jenis ini'],
  ],
  ['a late start', { kind: 'session_start', uptime_s: 5 }, ['uptime_s: session_start: uptime_s = 0']],
];
for (const [name, event, problems] of cases) {
  test(name, () => {
    const checked = v.safeParse(DesktopTelemetryEventSchema, { ...header, ...event });
    assert.deepEqual(checked.issues?.map((issue) => `${v.getDotPath(issue)}: ${issue.message}`) ?? [], problems);
  });
}

test('makes an event of what is known, or none', () => {
  assert.deepEqual(toTelemetryEvent({ kind: 'main_hang', duration_ms: 6_000 }, header), {
    ...header,
    kind: 'main_hang',
    duration_ms: 6_000,
  });
  const late = { kind: 'session_start', uptime_s: 90 } as TelemetryInput;
  assert.equal(toTelemetryEvent(late, header)?.uptime_s, 0);

  const refused = [{ duration_ms: 86_400_001 }, { duration_ms: 1, url: 'https://example.org' }];
  for (const fields of refused) {
    assert.equal(toTelemetryEvent({ kind: 'main_hang', ...fields }, header), null);
  }
});
