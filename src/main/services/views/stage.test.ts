import { expect, test } from 'vitest';
import { createTestViews } from '../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { createStage } from './stage';

function setup() {
  const stage = createStage(nullLogger);
  const heard: Array<[activeId: string | null, heldId: string | null]> = [];
  stage.changed.on(() => heard.push([stage.activeId, stage.heldId]));
  return { stage, heard };
}

test('a change is told once, when all of it fits, and only if something is new', () => {
  const { stage, heard } = setup();
  stage.change({ activeId: 'a', heldId: 'a' });
  stage.change({ activeId: 'a' });
  expect(heard).toEqual([['a', 'a']]);

  stage.inOneGo(() => {
    stage.change({ heldId: null });
    stage.inOneGo(() => stage.change({ activeId: 'b' }));
    stage.recheck();
  });
  stage.inOneGo(() => stage.change({ activeId: 'b' }));
  expect(heard.slice(1)).toEqual([['b', null]]);

  const failing = () =>
    stage.inOneGo(() => {
      stage.change({ activeId: 'c' });
      throw new Error('broken');
    });
  expect(failing).toThrow('broken');
  stage.change({ activeId: null });
  expect(heard.slice(2)).toEqual([
    ['c', null],
    [null, null],
  ]);
});

test('who listens may change something, too: the others hear of it at once', () => {
  const { stage, heard } = setup();
  stage.changed.on(() => stage.change({ heldId: null }));
  stage.change({ activeId: 'a', heldId: 'a' });
  expect(heard).toEqual([
    ['a', 'a'],
    ['a', null],
  ]);
});

test('when one team panel follows another, the service behind them does not show in between', async () => {
  const host = createMemoryHost();
  const { views, open } = createTestViews(host);
  const { view } = await open();
  const shown: boolean[] = [];
  const { setVisible } = view;
  view.setVisible = (on) => {
    shown.push(on);
    setVisible(on);
  };
  for (const partition of ['one', 'other']) views.teamPanel.show(host.createView({ partition }));
  expect(shown).toEqual([false]);
});
