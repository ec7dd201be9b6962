// The sources of one tab, side by side. One of them can be chosen.
import { AppWindow, Check, Monitor, PanelsTopLeft } from 'lucide-react';
import { RadioGroup } from 'radix-ui';
import type { KeyboardEvent } from 'react';
import type { ScreenShareSourceKind } from '../../../shared/sharing/call-contract';
import type { ScreenShareSource } from '../../../shared/sharing/screen-share';
import { t } from './picker-translator';

export const KIND_ICONS = { screen: Monitor, window: AppWindow, service: PanelsTopLeft } as const;

/** The browser does not tell which screen was chosen: a number of ours would often name another one. */
export const sourceName = ({ label, kind }: ScreenShareSource) => label || t(`tabs.${kind}`);

/** Up and down lead to the next row: the group itself knows only neighbours. */
function followKeys(event: KeyboardEvent<HTMLElement>) {
  const tiles = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=radio]')];
  const at = tiles.indexOf(document.activeElement as HTMLElement);
  const perRow = tiles.filter((tile) => tile.offsetTop === tiles[0]?.offsetTop).length;
  const last = tiles.length - 1;
  const places: Record<string, number> = {
    ArrowUp: at - perRow,
    ArrowDown: at + perRow,
    Home: 0,
    End: last,
    Enter: at,
  };
  const place = places[event.key];
  if (at < 0 || place === undefined) return;
  event.preventDefault();
  event.stopPropagation();
  const tile = tiles[Math.min(last, Math.max(0, place))]!;
  tile.focus();
  tile.click();
}

export type SourceGridProps = {
  tab: ScreenShareSourceKind;
  sources: readonly ScreenShareSource[];
  selected: string | null;
  isDisabled: boolean;
  onSelect: (token: string) => void;
};

export const SourceGrid = ({ tab, sources, selected, isDisabled, onSelect }: SourceGridProps) => (
  <RadioGroup.Root
    value={selected}
    onValueChange={onSelect}
    disabled={isDisabled}
    loop={false}
    onKeyDownCapture={followKeys}
    aria-label={t(`listLabel.${tab}`)}
    className="grid grid-cols-[repeat(auto-fill,minmax(196px,1fr))] gap-3"
  >
    {sources.map((source) => (
      <SourceTile key={source.token} source={source} />
    ))}
  </RadioGroup.Root>
);

function SourceTile({ source }: { source: ScreenShareSource }) {
  const { token, kind, thumbnail, detail } = source;
  const Icon = KIND_ICONS[kind];
  return (
    <RadioGroup.Item
      value={token}
      className="group relative overflow-hidden rounded-lg border border-line-strong bg-surface text-left shadow-low transition-colors duration-150 hover:bg-surface-hover data-[state=checked]:border-ring data-[state=checked]:bg-accent-soft"
    >
      <span className="flex aspect-video items-center justify-center overflow-hidden border-line border-b bg-sunken">
        {thumbnail ? (
          <img src={thumbnail} alt="" className="size-full object-contain" />
        ) : (
          <span className="flex flex-col items-center gap-1.5 text-caption text-muted">
            <Icon aria-hidden className="size-6" />
            {t('noPreview')}
          </span>
        )}
      </span>
      <span className="flex items-center gap-2 px-3 py-2">
        <Icon aria-hidden className="size-4 shrink-0 text-muted" />
        <span className="min-w-0 flex-1 truncate font-medium text-body-sm">{sourceName(source)}</span>
        {detail && <span className="shrink-0 text-caption text-muted tabular-nums">{detail}</span>}
      </span>
      <RadioGroup.Indicator className="absolute top-2 right-2 flex size-5 items-center justify-center rounded-full bg-accent-fill text-white">
        <Check aria-hidden className="size-3.5" />
      </RadioGroup.Indicator>
    </RadioGroup.Item>
  );
}
