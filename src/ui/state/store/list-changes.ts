// The changes that a user can make to a list of records, and what the list looks like after one.
export type ListChange<Item, Patch> =
  | { readonly kind: 'patch'; readonly id: string; readonly patch: Patch }
  | { readonly kind: 'remove'; readonly id: string }
  | { readonly kind: 'reorder'; readonly ids: readonly string[] }
  | { readonly kind: 'add'; readonly item: Item };

type Identified = { readonly id: string };

/** The named records first, in the order of `ids`; the others keep their order after them. */
export function reorderByIds<Item extends Identified>(list: readonly Item[], ids: readonly string[]): readonly Item[] {
  const byId = new Map(list.map((item) => [item.id, item]));
  const named = [...new Set(ids)].flatMap((id) => byId.get(id) ?? []);
  const isNamed = new Set(named);
  return [...named, ...list.filter((item) => !isNamed.has(item))];
}

/** A record that the list already holds is not added twice. */
export const appendNew = <Item extends Identified>(list: readonly Item[], item: Item): readonly Item[] =>
  list.some(({ id }) => id === item.id) ? list : [...list, item];

export const replaceById = <Item extends Identified>(list: readonly Item[], item: Item): readonly Item[] =>
  list.map((old) => (old.id === item.id ? item : old));

export function applyListChange<Item extends Identified, Patch>(
  list: readonly Item[],
  change: ListChange<Item, Patch>,
  applyPatch: (item: Item, patch: Patch) => Item,
): readonly Item[] {
  switch (change.kind) {
    case 'patch':
      return list.map((item) => (item.id === change.id ? applyPatch(item, change.patch) : item));
    case 'remove':
      return list.filter(({ id }) => id !== change.id);
    case 'reorder':
      return reorderByIds(list, change.ids);
    case 'add':
      return appendNew(list, change.item);
  }
}
