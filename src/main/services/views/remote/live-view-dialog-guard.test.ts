import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { LIVE_VIEW_DIALOG_EVENT } from '../../../../shared/services/page-messages';
import { liveViewDialogGuardScript, liveViewDialogRestoreScript } from './live-view-dialog-guard';

function setup() {
  const reported: unknown[] = [];
  const ran: string[] = [];
  class Document {
    execCommand(command: string) {
      ran.push(command);
      return true;
    }
  }
  class Clipboard {
    async readText() {
      return 'secret';
    }
  }
  const page = {
    Document,
    Clipboard,
    DOMException,
    CustomEvent,
    alert: () => 'native',
    confirm: () => true,
    prompt: () => 'native',
    print: () => 'native',
    dispatchEvent: ({ type, detail }: CustomEvent<string>) => void reported.push([type, JSON.parse(detail)]),
  };
  const window = Object.assign(page, { window: page });
  return { window, reported, ran, run: (code: string) => runInNewContext(code, window) };
}

test('reports the dialogs of a remotely controlled page instead of opening them, and keeps the clipboard shut', async () => {
  const { window, reported, ran, run } = setup();
  run(liveViewDialogGuardScript('kept'));
  run(liveViewDialogGuardScript('kept'));
  const document = new window.Document();
  expect([window.alert(), window.confirm(), window.prompt()]).toEqual([undefined, false, null]);
  run('alert("x".repeat(300)); confirm({ toString() { throw 1 } })');
  expect(['copy', ' PASTE ', 'print', 'bold'].map((command) => document.execCommand(command))).toEqual([
    false,
    false,
    false,
    true,
  ]);
  expect(ran).toEqual(['bold']);
  await expect(new window.Clipboard().readText()).rejects.toMatchObject({ name: 'NotAllowedError' });
  expect(reported).toEqual(
    [
      { kind: 'alert', text: '' },
      { kind: 'confirm', text: '' },
      { kind: 'prompt', text: '' },
      { kind: 'alert', text: 'x'.repeat(200) },
      { kind: 'confirm', text: '' },
      { kind: 'print', text: '' },
    ].map((dialog) => [LIVE_VIEW_DIALOG_EVENT, dialog]),
  );
});

test('gives the page its own functions back', async () => {
  const { window, run } = setup();
  run(liveViewDialogGuardScript('kept'));
  run(liveViewDialogRestoreScript('kept'));
  expect([window.alert(), window.confirm()]).toEqual(['native', true]);
  expect(new window.Document().execCommand('copy')).toBe(true);
  expect(await new window.Clipboard().readText()).toBe('secret');
  expect('kept' in window).toBe(false);
});
