/*
 * Checks the sizes, caps and permissions of live view against results written out as plain
 * numbers. Those numbers depend on the constants in the limits file as well as on the geometry
 * code, so changing a limit such as the smallest capture side can fail a test here. The tests
 * share no state. Rounding and fitting come first, and the capture target is built from both, so a
 * fault in them tends to show up in its test too.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import {
  effectiveLiveViewInputPolicy,
  liveViewCaptureTarget,
  liveViewCeilEven,
  liveViewEffectiveRelayCapKbps,
  liveViewFitInside,
  liveViewFitLong,
  liveViewFloorEven,
  liveViewLanDirectAllowed,
  liveViewPhysicalSize,
  liveViewTargetFps,
  mapLiveViewCoord,
} from './live-view-geometry';

test('rounds to even sides and forgives the error of a multiplication', () => {
  // 8.0000005 is within the allowed error, so rounding up gives 8; without that allowance it would
  // become 9 and then 10.
  const cases: Array<[value: number, floor: number, ceil: number]> = [
    [7, 6, 8],
    [8, 8, 8],
    [7.5, 6, 8],
    [8.0000005, 8, 8],
    [7.9999995, 8, 8],
    [0, 0, 0],
    [-3, 0, 0],
    [Number.NaN, 0, 0],
    [Number.POSITIVE_INFINITY, 0, 0],
  ];
  for (const [value, floor, ceil] of cases) {
    assert.equal(liveViewFloorEven(value), floor, `floor ${value}`);
    assert.equal(liveViewCeilEven(value), ceil, `ceil ${value}`);
  }
});

test('fits a picture into a box without enlarging it or losing a side', () => {
  assert.deepEqual(liveViewFitInside(1920, 1080, 800, 600), { w: 800, h: 450 });
  assert.deepEqual(liveViewFitInside(600, 400, 3840, 2160), { w: 600, h: 400 });
  assert.deepEqual(liveViewFitLong(1080, 1920, 640), { w: 360, h: 640 });
  // The short side shrinks to about 0.67, which rounds down to 0 and is then raised to 2.
  assert.deepEqual(liveViewFitLong(3840, 4, 640), { w: 640, h: 2 });
});

test('gives the physical size of a view that can be captured', () => {
  assert.deepEqual(liveViewPhysicalSize(1280, 720, 1.5), { w: 1920, h: 1080 });
  assert.equal(liveViewPhysicalSize(1280, 720, 5.01), null);
  assert.equal(liveViewPhysicalSize(1280, 720, Number.NaN), null);
  assert.equal(liveViewPhysicalSize(1, 1, 1), null);
});

test('a viewer can ask for less, not for more', () => {
  assert.deepEqual(
    [20_000, 100, 1234.6, null, Number.NaN].map(liveViewEffectiveRelayCapKbps),
    [6000, 500, 1235, 6000, 6000],
  );
  // Only exactly 30 lowers the rate: 24 counts as no wish and gives 60. The mode's own ceiling
  // still wins, hence 15.
  assert.deepEqual(
    [liveViewTargetFps('hemat', 60), liveViewTargetFps('auto', 30), liveViewTargetFps('auto', 24)],
    [15, 30, 60],
  );
  assert.equal(effectiveLiveViewInputPolicy('strict', 'shared'), 'strict');
  assert.equal(effectiveLiveViewInputPolicy('shared', undefined), 'shared');
});

test('a direct connection needs every condition', () => {
  const allowed = { authorized: true, inputPolicy: 'shared', relayOnly: false, lanDirect: true, prefsLanDirect: true };
  const against = {
    authorized: false,
    inputPolicy: 'strict',
    relayOnly: true,
    lanDirect: false,
    prefsLanDirect: false,
  };
  // The cast is needed because 'shared' has widened to string. It also hides a missing fact, so a
  // new condition must be added by hand to both objects.
  const facts = allowed as Parameters<typeof liveViewLanDirectAllowed>[0];
  assert.equal(liveViewLanDirectAllowed(facts), true);
  // Spoils one fact at a time, so each condition is shown to refuse on its own.
  for (const [fact, value] of Object.entries(against)) {
    assert.equal(liveViewLanDirectAllowed({ ...facts, [fact]: value }), false, fact);
  }
});

test('a view is captured no larger than the viewer can show it, nor too small to read', () => {
  const request = ([width, height, scale]: number[], [w, h]: number[], fit: 'pas' | 'native' = 'pas', zoom = 1) =>
    liveViewCaptureTarget({
      view: { width: width!, height: height!, scale: scale! },
      viewport: { w: w!, h: h!, dpr: 1 },
      zoom,
      fit,
    })?.request;
  assert.deepEqual(request([1280, 720, 1.5], [800, 600], 'native'), { w: 1920, h: 1080 });
  assert.deepEqual(request([1280, 720, 1.5], [800, 600]), { w: 800, h: 450 });
  assert.deepEqual(request([1280, 720, 1.5], [800, 600], 'pas', 2), { w: 1600, h: 900 });
  // Fitting the stage would give 400 by 224, below the smallest long side of 640, so the view is
  // fitted to 640 instead.
  assert.deepEqual(request([1280, 720, 1.5], [400, 300]), { w: 640, h: 360 });
  // The source's long side, 601, is already under 640, so it is not scaled at all, and its odd
  // side is rounded up.
  assert.deepEqual(request([601, 400, 1], [300, 200]), { w: 602, h: 400 });
  // The physical size is 2400 by 4000. The box turns with the portrait view, and the width sets
  // the scale of 0.9.
  assert.deepEqual(request([1200, 2000, 2], [800, 600], 'native'), { w: 2160, h: 3600 });
});

test('a fraction lands on a pixel of the view, or nowhere', () => {
  // Both ends of the slack are clamped to the first and last pixel; just beyond it there is none.
  assert.deepEqual(
    [-0.002, 0.5, 1.002, 1.0021, Number.NaN].map((n) => mapLiveViewCoord(n, 1000)),
    [0, 500, 999, null, null],
  );
  assert.equal(mapLiveViewCoord(0.5, 0), null);
});
