// The menu behind the tray icon: the desktop's panel asks for its entries and draws it (com.canonical.dbusmenu).

import type { MenuEntry } from '../api';
import { attempt } from '../attempt';
import type { BusObject } from './bus-objects';

export const MENU_INTERFACE = 'com.canonical.dbusmenu';
const LAYOUT_TYPE = '(ia{sv}av)';
const ROOT = 0;

type Properties = ReadonlyArray<readonly [name: string, value: readonly [type: string, value: unknown]]>;
type Node = { id: number; properties: Properties; children: Node[]; run?: () => void };

export type TrayMenuDeps = {
  /** Tells the panel that the menu is another one. */
  announce: (revision: number) => void;
  onError: (error: unknown) => void;
};

export function createTrayMenu({ announce, onError }: TrayMenuDeps) {
  let root: Node = { id: ROOT, properties: [], children: [] };
  let nodes = new Map<number, Node>([[ROOT, root]]);
  // A click may come from a menu that was open while the entries changed: it must run what the user saw.
  let earlierNodes = new Map<number, Node>();
  let revision = 1;
  let lastId = 0;

  function build(entry: MenuEntry): Node {
    const hasChildren = entry.type !== 'separator' && entry.submenu !== undefined;
    const node: Node = {
      id: ++lastId,
      properties: describeEntry(entry),
      children: hasChildren ? entry.submenu!.map(build) : [],
      ...(entry.type !== 'separator' && entry.run && { run: entry.run }),
    };
    nodes.set(node.id, node);
    return node;
  }

  function click(id: number, event: string) {
    if (event !== 'clicked') return;
    attempt(() => (nodes.get(id) ?? earlierNodes.get(id))?.run?.(), onError);
  }

  const layout = ({ id, properties, children }: Node, depth: number): readonly unknown[] => [
    id,
    properties,
    depth === 0 ? [] : children.map((child) => [LAYOUT_TYPE, layout(child, depth - 1)]),
  ];

  const object: BusObject = {
    properties: {
      Version: { type: 'u', read: () => 3 },
      Status: { type: 's', read: () => 'normal' },
      TextDirection: { type: 's', read: () => 'ltr' },
      IconThemePath: { type: 'as', read: () => [] },
    },
    signals: { LayoutUpdated: 'ui', ItemsPropertiesUpdated: 'a(ia{sv})a(ias)' },
    methods: {
      GetLayout: {
        takes: 'iias',
        gives: `u${LAYOUT_TYPE}`,
        run: (parent: number, depth: number) => [revision, layout(nodes.get(parent) ?? root, depth)],
      },
      GetGroupProperties: {
        takes: 'aias',
        gives: 'a(ia{sv})',
        run(ids: number[]) {
          const wanted = ids.length > 0 ? ids.map((id) => nodes.get(id)) : [...nodes.values()];
          return [wanted.filter((node) => node !== undefined).map(({ id, properties }) => [id, properties])];
        },
      },
      GetProperty: {
        takes: 'is',
        gives: 'v',
        run: (id: number, name: string) => [
          nodes.get(id)?.properties.find(([known]) => known === name)?.[1] ?? ['s', ''],
        ],
      },
      Event: { takes: 'isvu', gives: '', run: (id: number, event: string) => click(id, event) },
      EventGroup: {
        takes: 'a(isvu)',
        gives: 'ai',
        run(events: [number, string][]) {
          for (const [id, event] of events) click(id, event);
          return [[]];
        },
      },
      AboutToShow: { takes: 'i', gives: 'b', run: () => [false] },
      AboutToShowGroup: { takes: 'ai', gives: 'aiai', run: () => [[], []] },
    },
  };

  return Object.freeze({
    object,
    setEntries(entries: readonly MenuEntry[]) {
      earlierNodes = nodes;
      nodes = new Map();
      root = { id: ROOT, properties: [['children-display', ['s', 'submenu']]], children: entries.map(build) };
      nodes.set(ROOT, root);
      announce(++revision);
    },
  });
}

function describeEntry(entry: MenuEntry): Properties {
  if (entry.type === 'separator') return [['type', ['s', 'separator']]];
  const { label = '', isEnabled = true, isChecked, submenu, icon } = entry;
  const properties: [string, [string, unknown]][] = [
    ['label', ['s', label.replaceAll('_', '__')]], // a single one would underline the next letter
    ['enabled', ['b', isEnabled]],
  ];
  if (isChecked !== undefined) {
    properties.push(['toggle-type', ['s', 'checkmark']], ['toggle-state', ['i', isChecked ? 1 : 0]]);
  }
  if (submenu) properties.push(['children-display', ['s', 'submenu']]);
  if (icon && !icon.isEmpty) properties.push(['icon-data', ['ay', Buffer.from(icon.toPng())]]);
  return properties;
}
