import assert from 'node:assert/strict';
import * as v from 'valibot';
import { test } from 'vitest';
import { MAX_NAME_CHARS, NameSchema, ServicePatchSchema } from '../../../shared/services/service';
import { dataUrlBytes, parseService, salvageInstance, salvageServicesFile, sameInstance } from './service-record';

const minimal = {
  id: 'whatsapp-0a1b2c',
  type: 'whatsapp',
  name: 'WhatsApp',
  url: 'https://web.whatsapp.com/',
  createdAt: '2026-01-02T03:04:05.000Z',
};
const idOf = (number: number) => `whatsapp-${number.toString(16).padStart(6, '0')}`;

test('a damaged record keeps what can be trusted', () => {
  const damaged = {
    ...minimal,
    unknown: 1,
    sleep: 'sometimes',
    workspaceId: 'ws-1',
    badgeStyle: 'dot',
    appearance: { forceDark: true, customCss: 5, customJs: 'a()' },
  };
  const { appearance, ...kept } = salvageInstance(damaged)!;
  assert.deepEqual(appearance, {
    forceDark: true,
    customCss: '',
    customJs: 'a()',
    userAgent: null,
    acceptLanguage: null,
  });
  assert.equal(kept.workspaceId, null);
  assert.equal(kept.badgeStyle, 'dot');
  assert.equal('sleep' in kept || 'unknown' in kept, false);

  // A permission that cannot be read is not a permission that was refused: the record is lost whole.
  for (const fields of [{ web: 'all' }, { ai: 1 }, { url: null }, { id: '../../etc' }]) {
    assert.equal(salvageInstance({ ...minimal, ...fields }), null, JSON.stringify(fields));
  }
  assert.equal(salvageInstance([minimal]), null);
});

test('a damaged network profile does not become none, which would be the direct route', () => {
  const profileOf = (fields: object) =>
    salvageInstance({ ...minimal, sleep: 'sometimes', ...fields })!.networkProfileId;
  assert.deepEqual(
    [{}, { networkProfileId: null }, { networkProfileId: 'net-00000a' }, { networkProfileId: 'net-0#000a' }].map(
      profileOf,
    ),
    [null, null, 'net-00000a', 'net-000000'],
  );
});

test('a damaged file keeps its first hundred good records', () => {
  const services = [null, minimal, { ...minimal, name: 'Twice' }];
  for (let number = 0; number < 120; number++) services.push({ ...minimal, id: idOf(number) });
  const file = salvageServicesFile({ version: 2, services, purge: [idOf(1), '../x', idOf(1), 5] })!;
  assert.equal(file.version, 1);
  assert.equal(file.services.length, 100);
  assert.equal(file.services[0]!.name, 'WhatsApp');
  assert.deepEqual(file.purge, [idOf(1), idOf(1)]);
  assert.equal(salvageServicesFile([minimal]), null);
});

test('an explicit default differs from no choice, except for permissions', () => {
  const service = parseService(minimal);
  assert.equal(
    sameInstance(service, parseService({ ...minimal, web: { read: false }, liveView: 'off', guard: {} })),
    true,
  );
  assert.equal(sameInstance(service, parseService({ ...minimal, sleep: undefined })), true);
  assert.equal(sameInstance(service, parseService({ ...minimal, sleep: 'default' })), false);
  assert.equal(sameInstance(service, parseService({ ...minimal, keepSignedIn: true })), false);
});

test('names are normalised and measured in whole characters', () => {
  const cases: Array<[string, string | null]> = [
    ['  Toko\tAyu\u2028 \u202Ebaru ', 'Toko Ayu baru'],
    ['😀'.repeat(MAX_NAME_CHARS), '😀'.repeat(MAX_NAME_CHARS)],
    ['😀'.repeat(MAX_NAME_CHARS + 1), null],
    [' \t\u0000 ', null],
  ];
  for (const [raw, name] of cases) {
    const checked = v.safeParse(NameSchema, raw);
    assert.equal(checked.success ? checked.output : null, name, JSON.stringify(raw).slice(0, 40));
  }
});

test('a patch names only what the user may change', () => {
  const allowed = [
    { ai: { read: true } },
    { snoozeUntil: '2026-01-02T03:04:05+07:00' },
    { appearance: { userAgent: null } },
  ];
  const refused = [
    { liveView: 'control' },
    { guard: { approve: false } },
    { id: 'x' },
    { ai: { admin: true } },
    { zoom: Number.NaN },
    { snoozeUntil: 'tomorrow' },
    { iconDataUrl: 'data:image/svg+xml,<svg onload="a()"/>' },
    { iconDataUrl: `data:image/png;base64,${'A'.repeat(90_000)}` },
  ];
  for (const patch of allowed) assert.equal(v.is(ServicePatchSchema, patch), true, JSON.stringify(patch));
  for (const patch of refused) assert.equal(v.is(ServicePatchSchema, patch), false, JSON.stringify(patch).slice(0, 60));
});

test('measures the image in a data address', () => {
  for (const [base64, bytes] of [
    ['AAAA', 3],
    ['AAA=', 2],
    ['AA==', 1],
    ['', 0],
  ] as const) {
    assert.equal(dataUrlBytes(`data:image/png;base64,${base64}`), bytes, base64);
  }
});
