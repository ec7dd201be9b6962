// The measures of the sidebar, in pixels.
export type SidebarLook = { compact: boolean; density: 'comfortable' | 'compact'; labels: boolean };

const SIZES = {
  narrow: { comfortable: { item: 36, width: 56, gap: 8 }, compact: { item: 34, width: 52, gap: 6 } },
  wide: { comfortable: { item: 44, width: 72, gap: 10 }, compact: { item: 40, width: 64, gap: 8 } },
};

export function sidebarMetrics({ compact, density, labels }: SidebarLook) {
  const { item, width: bareWidth, gap } = SIZES[compact ? 'narrow' : 'wide'][density];
  const width = labels ? bareWidth + 16 : bareWidth;
  return {
    width,
    item,
    radius: Math.round(item * 0.31),
    glyph: Math.round(item * 0.57),
    gap: labels ? gap - 2 : gap,
    label: labels,
    labelWidth: width - 10,
  };
}

export type SidebarMetrics = ReturnType<typeof sidebarMetrics>;

/** Small tiles have small marks. */
export const isTight = ({ item }: Pick<SidebarMetrics, 'item'>) => item <= 36;

export const tileBox = ({ item, radius }: Pick<SidebarMetrics, 'item' | 'radius'>) => ({
  width: item,
  height: item,
  borderRadius: radius,
});
