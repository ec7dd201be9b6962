/*
 * Drives the list engine without a browser: a plain object plays the scrolling element, and row
 * heights come from the test data instead of a layout. `setup` keeps both in one closure, where
 * `render` takes the engine through the steps of a drawn frame and `scroll` moves the element and
 * reports it. The tests then change rows, sizes or position and check where a row stands on the
 * screen, or where the element does.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { VirtualList } from './virtual-list';

type Row = { key: string; height: number; lead?: number; anchor?: boolean };
/**
 * `to` is left out. A negative `from` makes older rows with keys of their own, such as m-60, so
 * the keys of the present rows stay the same.
 */
const rows = (from: number, to: number, height = 100): Row[] =>
  Array.from({ length: to - from }, (_, at) => ({ key: `m${from + at}`, height }));

/** A scrolling element of 300 px over the engine; each row is estimated at 100 px, and measured when it is drawn. */
function setup(first: Row[], { stickMode = true, anchorOnce = null as string | null } = {}) {
  const list = new VirtualList<Row>(stickMode);
  let items = first;
  let height = 0;
  const box = {
    clientHeight: 300,
    get scrollHeight() {
      return height;
    },
    top: 0,
    // Clamped on reading as well as on writing, because the height may shrink after a position was
    // set.
    get scrollTop() {
      return Math.min(this.top, Math.max(0, height - this.clientHeight));
    },
    set scrollTop(y: number) {
      this.top = Math.min(Math.max(0, y), Math.max(0, height - this.clientHeight));
    },
  };
  const facts = {
    keyOf: ({ key }: Row) => key,
    estimate: () => 100,
    canAnchor: ({ anchor = true }: Row) => anchor,
    anchorOnce,
    holdKey: 'held',
  };

  // The order matters: the window is chosen from estimates, then the drawn rows are measured, and
  // only then is the position restored. That may bring undrawn rows into view, hence further
  // rounds until all in view is drawn, five at most.
  function render(next = items, stick = stickMode) {
    items = next;
    for (let round = 0; round < 5; round++) {
      list.sync({ items, stickMode: stick, ...facts });
      list.computeWindow(100);
      const drawn = items.slice(list.start, list.end);
      height = list.topPad + drawn.reduce((sum, row) => sum + row.height, 0) + list.bottomPad;
      list.setViewport(box.clientHeight);
      list.measure(drawn.map(({ key, height, lead = 0 }) => ({ key, height, lead })));
      list.restore(box);
      if (list.covered(box)) break;
    }
  }

  // The answer is taken before the new rows are drawn. The second report uses up the position the
  // engine wrote, so that the next scroll is judged on its own.
  function scroll(y: number) {
    box.scrollTop = y;
    const answer = list.onScroll(box);
    render();
    list.onScroll(box); // of the engine's own write
    return answer;
  }

  const onScreen = (key: string) => {
    const row = items.find((item) => item.key === key);
    return list.offsetOf(key)! + (row?.lead ?? 0) - box.scrollTop;
  };
  render();
  list.onScroll(box);
  return { list, box, render, scroll, onScreen };
}

// m60 is missing at first. Asking for the end uses up the one opening at a row, so its arrival no
// longer pulls the list away.
test('the end that was asked for is reached, although the row to open at comes with the same page', () => {
  const { list, render } = setup(rows(0, 40), { stickMode: false, anchorOnce: 'm60' });
  list.goToBottom();
  render(rows(40, 80), true);
  assert.equal(list.isAtBottom, true);
});

test('older rows, late heights and removed rows leave what is read in its place', () => {
  const { scroll, render, onScreen } = setup(rows(0, 40));
  scroll(1_000);
  // The top edge now cuts through m11, so the anchor is m12, the first row whose text begins in
  // view, at 1200 - 1130 = 70.
  scroll(1_130);
  const read = onScreen('m12');
  render([...rows(-60, 0, 130), ...rows(0, 40)]);
  assert.equal(onScreen('m12'), read);
  render([...rows(-60, 0, 130), ...rows(0, 9), { key: 'm9', height: 40 }, ...rows(10, 40)]);
  assert.equal(onScreen('m12'), read);
  const next = onScreen('m13');
  // Removes the anchor itself; m13, the next row left, takes over without moving.
  render([...rows(-60, 0, 130), ...rows(0, 9), { key: 'm9', height: 40 }, ...rows(10, 12), ...rows(13, 40)]);
  assert.equal(onScreen('m13'), next);
});

test('a name that appears above a text does not move the text', () => {
  const { scroll, render, onScreen } = setup(rows(0, 40));
  scroll(1_000);
  const read = onScreen('m10');
  // The text now begins at 1000 + 20, so the list must go to 1020 to keep it at the top edge.
  render([...rows(0, 10), { key: 'm10', height: 120, lead: 20 }, ...rows(11, 40)]);
  assert.equal(onScreen('m10'), read);
});

test('a row that goes along with its end never holds the view', () => {
  const loader: Row = { key: 'loader', height: 44, anchor: false };
  const { scroll, render, onScreen } = setup([loader, ...rows(0, 40)]);
  scroll(0);
  const read = onScreen('m0');
  render([loader, ...rows(-60, 0), ...rows(0, 40)]);
  assert.equal(onScreen('m0'), read);
});

test('follows new rows at the end, and only there', () => {
  const { scroll, render, box, list } = setup(rows(0, 20));
  render(rows(0, 21));
  assert.equal(box.scrollTop, 2_100 - 300);
  // The end is at 1800, and 100 px away is more than the 48 within which the list sticks.
  scroll(1_700);
  render(rows(0, 22));
  assert.equal(box.scrollTop, 1_700);
  scroll(1_860); // within reach of the end
  render(rows(0, 23));
  assert.equal(box.scrollTop, 2_300 - 300);
  assert.equal(list.isAtBottom, true);
});

test('new rows do not push the held one out of sight, and a reader can go past it', () => {
  const { list, render, scroll, onScreen } = setup(rows(0, 10));
  const held = [...rows(0, 10), { key: 'held', height: 40 }];
  render([...held, ...rows(10, 12)]);
  // The end is at 1240 - 300 = 940, which leaves the held row, at 1000, in view.
  assert.equal(onScreen('held'), 300 - 200 - 40);
  render([...held, ...rows(10, 30)]);
  // The end would now be at 2740, far past the held row, so the list stops 12 px above that row
  // instead.
  assert.equal(onScreen('held'), 12);
  scroll(Number.MAX_SAFE_INTEGER);
  assert.equal(list.isAtBottom, true);
  render([...held, ...rows(10, 31)]);
  assert.equal(onScreen('m30'), 200);
});

test('does not stick while newer rows are missing, and goes to the end once they are there', () => {
  const { render, box, list } = setup(rows(0, 20));
  render(rows(0, 20), false);
  render(rows(0, 25), false);
  assert.equal(box.scrollTop, 1_700);
  list.goToBottom();
  render(rows(0, 30), true);
  assert.equal(box.scrollTop, 2_700);
});

// The wish to be at the end is kept from the constructor and takes effect once sticking is
// allowed.
test('opens at the end, also when that comes only later', () => {
  const list = new VirtualList<Row>(true);
  const facts = { keyOf: ({ key }: Row) => key, estimate: () => 100 };
  list.sync({ items: rows(0, 40), stickMode: false, ...facts });
  assert.equal(list.isAtBottom, false);
  list.sync({ items: rows(0, 80), stickMode: true, ...facts });
  assert.equal(list.isAtBottom, true);
});

test('opens at a row once, and at the end when there is too little below that row', () => {
  const { onScreen, render, list } = setup(rows(0, 40), { anchorOnce: 'm10' });
  assert.equal(onScreen('m10'), 12);
  render(rows(-5, 40));
  assert.equal(onScreen('m10'), 12);
  assert.equal(list.isAtBottom, false);
  // m39 would need 3900 - 12 = 3888, but the list ends at 3700. Falling short of the wanted
  // position counts as being at the end.
  assert.equal(setup(rows(0, 40), { anchorOnce: 'm39' }).list.isAtBottom, true);
});

test('a notice above the list pushes the text nowhere', () => {
  const { scroll, list, box, render } = setup(rows(0, 40));
  scroll(1_000);
  list.moveBy(60);
  box.clientHeight -= 60;
  render();
  // The top edge came down by 60, so the content must scroll 60 further for the text to keep its
  // place on the screen.
  assert.equal(box.scrollTop, 1_060);
});

test('says how soon more rows are needed', () => {
  const { scroll, list } = setup(rows(0, 200), { stickMode: false });
  assert.equal(scroll(20).need, 'none');
  // Rows 0 to 4 are drawn and row 4 is already the last in view: covered, but with no row to
  // spare.
  assert.equal(scroll(190).need, 'soon');
  assert.equal(scroll(9_000).need, 'now');
  assert.ok(list.end - list.start < 12);
});

test('an empty list, and one that is not shown, ask for nothing', () => {
  const { list, box } = setup([]);
  assert.deepEqual([list.topPad, list.bottomPad, list.onScroll(box).need], [0, 0, 'none']);
  assert.equal(list.covered({ scrollTop: 0, scrollHeight: 0, clientHeight: 0 }), true);
});

test('shows a whole row by the shortest way', () => {
  const { list, box, scroll } = setup(rows(0, 40), { stickMode: false });
  scroll(1_050);
  list.ensureVisible(box, 10);
  assert.equal(box.scrollTop, 1_000);
  list.ensureVisible(box, 12);
  // m12 ends at 1300, exactly the lower edge of the view, so nothing moves; m13 ends at 1400 and
  // needs 1400 - 300.
  assert.equal(box.scrollTop, 1_000);
  list.ensureVisible(box, 13);
  assert.equal(box.scrollTop, 1_100);
});
