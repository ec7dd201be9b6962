// The page "Sync & backup" of a running application, as a person uses it.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Application } from './application';
import { until } from './private-desktop';
import { checkScreen } from './try-page';
import { invoke } from './two-applications';

/** A service that never loads. */
export const restingService = (name: string, place: number) => ({
  id: `custom-${String(place).padStart(6, '0')}`,
  type: 'custom',
  name,
  url: `http://127.0.0.1:9/${place}`,
  enabled: false,
});

export function syncPageOf(app: Application) {
  const use = (role: 'button' | 'tab' | 'switch' | 'checkbox' | 'radio', name: string | RegExp) =>
    app.ui.getByRole(role, { name, exact: true }).last().click();
  return {
    use,
    press: (name: string | RegExp) => use('button', name),
    sees: (text: string | RegExp) => app.ui.getByText(text).filter({ visible: true }).first().waitFor(),
    fill: (label: string, text: string) => app.ui.getByLabel(label, { exact: true }).fill(text),
    names: async () => (await invoke<Array<{ name: string }>>(app, 'services:list')).map(({ name }) => name),
    async open(tab: 'Sync' | 'Backup') {
      await app.ui.getByTestId('sidebar-settings').click();
      await use('tab', /^Sync & backup/);
      await use('tab', new RegExp(`^${tab}(?! &)`));
    },
    /** Checks the dialogs for accessibility; with `HV_PICTURES` it also keeps a picture. */
    async check(screen: string) {
      await checkScreen(app.ui, screen, ['[role=dialog]']);
      const folder = process.env['HV_PICTURES'];
      if (folder) writeFileSync(join(folder, `${screen}.png`), await app.picture());
    },
  };
}

/** The dialog does not tell when it listens to keys, so it is asked again until it has gone. */
export async function answerFileDialog({ xdotool }: Application, path: string) {
  const find = () => xdotool('search', '--onlyvisible', '--name', 'Halvana backup').catch(() => null);
  const dialog = (await until(find, 'the file dialog')).split('\n')[0]!;
  await until(async () => {
    await xdotool('windowactivate', '--sync', dialog, 'sleep', 1, 'key', 'ctrl+l', 'ctrl+a', 'type', path).catch(
      () => {},
    );
    await xdotool('sleep', 0.5, 'key', 'Return');
    await sleep(1_500);
    return (await find()) === null;
  }, 'the end of the file dialog');
}
