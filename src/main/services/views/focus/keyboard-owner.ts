// Whose the keyboard is: keys go where the person sees the cursor.

export type KeyboardFacts<Page> = {
  /** The lock, a dialog, a menu or the recovery screen lies over everything, and is part of the window's own page. */
  isCovered: boolean;
  /** The other pages that are on screen, or will be after an animation: popups, the team panel, the service; the top one first. */
  pages: ReadonlyArray<{ page: Page; isHung: boolean }>;
  /** The page that the person last chose, by a click, by a key or by opening it. "window" is the window's own. */
  chosen: Page | 'window' | null;
  /** A field of the window's own page has the cursor. */
  hasWindowCursor: boolean;
};

export function decideKeyboardOwner<Page>(facts: KeyboardFacts<Page>): Page | 'window' {
  const { isCovered, pages, chosen, hasWindowCursor } = facts;
  if (isCovered || (chosen === 'window' && hasWindowCursor)) return 'window';
  const owner = pages.find(({ page }) => page === chosen) ?? pages[0];
  // A page that hangs would swallow the application's own keys too.
  return owner && !owner.isHung ? owner.page : 'window';
}
