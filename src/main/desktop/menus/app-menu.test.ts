/*
 * Builds the menu for Linux and for macOS and checks that the keys printed beside an entry belong
 * to the command that the entry runs. One list comes from calling each entry, the other from
 * looking its keys up in the resolved key rules. Both follow the order of the menu, so a wrong key
 * shows up as a difference at its place.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { MenuEntry, Modifier } from '../../../host/api';
import { commandId, listBindings, resolveKeyRules } from '../../../shared/bridge/key-bindings';
import { buildAppMenu } from './app-menu';

type Item = Exclude<MenuEntry, { type: 'separator' }>;
const isItem = (entry: MenuEntry): entry is Item => entry.type !== 'separator';

for (const platform of ['linux', 'darwin'] as const) {
  test(`the menu on ${platform} shows the keys that really work`, () => {
    const commands: string[] = [];
    // As a packaged application the menu leaves out the two developer entries. They have keys and
    // a `run`, but report no command, which would upset the pairing of the lists.
    const menu = buildAppMenu({
      platform,
      isPackaged: true,
      lang: 'en',
      run: (command) => commands.push(commandId(command)),
      reloadPage() {},
      toggleDeveloperTools() {},
    });
    const rules = resolveKeyRules(listBindings(platform));
    const names: Record<string, Modifier> = {
      Cmd: 'meta',
      Ctrl: 'control',
      CmdOrCtrl: platform === 'darwin' ? 'meta' : 'control',
      Alt: 'alt',
      Shift: 'shift',
    };
    function commandOf(accelerator: string) {
      const parts = accelerator.split('+');
      const key = parts.pop()!.toLowerCase();
      const modifiers = parts.map((part) => names[part]!);
      // The equal length matters: without it, Ctrl+1 would also fit a rule that wants Ctrl and
      // Shift.
      const fits = (rule: { modifiers: readonly Modifier[] }) =>
        rule.modifiers.length === modifiers.length && modifiers.every((modifier) => rule.modifiers.includes(modifier));
      // A digit may be bound by its place on the keyboard instead of its character, so "1" is also
      // tried as `Digit1`, but only against rules without a key.
      const code = /^\d$/.test(key) ? `Digit${key}` : null;
      return rules.find((rule) => fits(rule) && (rule.key === key || (!rule.key && rule.code === code)))?.id;
    }

    const items = menu.flatMap((entry) => (isItem(entry) ? (entry.submenu ?? []) : [])).filter(isItem);
    // Entries with a role, such as quit with Ctrl+Q, have no `run` and drop out here.
    const shown = items.filter(({ accelerator, run }) => accelerator && run);
    for (const { run } of shown) run?.();
    assert.ok(commands.length > 0);
    assert.deepEqual(
      shown.map(({ accelerator }) => commandOf(accelerator!)),
      commands,
    );
  });
}
