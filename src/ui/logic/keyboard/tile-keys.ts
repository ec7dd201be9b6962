// Which tile of a list in the sidebar the Tab key reaches, and where the arrow keys lead from there.

/** The tile that had the focus last, then the open service, then the first. */
export function resolveTabStop(ids: readonly string[], focusId: string | null, activeId: string | null) {
  return [focusId, activeId].find((id) => id !== null && ids.includes(id)) ?? ids[0];
}

export function resolveFocusTarget(key: string, place: number, count: number): number | null {
  switch (key) {
    case 'ArrowDown':
      return Math.min(place + 1, count - 1);
    case 'ArrowUp':
      return Math.max(place - 1, 0);
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return null;
  }
}
