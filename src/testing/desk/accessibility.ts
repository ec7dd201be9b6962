// Whether everybody can read and operate a screen, as axe judges it.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Page } from 'playwright-core';

const axeSource = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** `areas`: selectors of what is judged. */
export async function findAccessProblems(page: Page, areas: readonly string[] = ['html']): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in globalThis))) await page.evaluate(axeSource);
  return page.evaluate(
    async (include) => {
      const { axe } = globalThis as unknown as { axe: typeof import('axe-core') };
      const { violations } = await axe.run(
        { include, exclude: ['[data-testid=account-initials]'] }, // the initials on an icon only repeat its name
        { runOnly: ['wcag2a', 'wcag2aa', 'wcag21aa'] },
      );
      return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
    },
    [...areas],
  );
}
