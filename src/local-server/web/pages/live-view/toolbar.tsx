// Above the picture: the computer's services as tabs, how the picture looks, and the way out.
import type { LiveViewQuality } from '../../../../shared/sharing/live-view-limits';
import {
  LIVE_VIEW_FITS,
  LIVE_VIEW_QUALITY_MODES,
  LIVE_VIEW_V2_QUALITIES,
} from '../../../../shared/sharing/live-view-vocabulary';
import { Button } from '../../../../ui/kit/controls/button';
import { cn } from '../../../../ui/kit/controls/class-names';
import { SegmentedControl } from '../../../../ui/kit/controls/segmented-control';
import { FIELD_CLASS } from '../../../../ui/kit/controls/text-input';
import { useCopyMark } from '../../../../ui/kit/controls/use-copy-mark';
import { texts } from '../texts/texts';
import type { ViewerState } from './session/viewer-state';
import type { SessionProps } from './viewer';

const ZOOMS = [1, 1.25, 1.5, 2, 3, 4];
const SELECT = cn(FIELD_CLASS, 'h-8 w-auto px-2');

/** Figures only: no name, no address and no session code. */
function diagnosticsOf({ stats, caps, look, status }: ViewerState) {
  const { video, input, view } = status ?? {};
  return JSON.stringify({ browser: navigator.userAgent, look, video, input, view, stats, caps }, null, 2);
}

export function Toolbar({ session, state, name }: SessionProps & { name: string }) {
  const { services, status, look } = state;
  const [copied, copy] = useCopyMark();
  const words = texts.liveView;

  return (
    <div className="flex flex-wrap items-center gap-2 border-line border-b p-2">
      <nav aria-label={texts.dashboard.services} className="flex min-w-40 flex-1 gap-1 overflow-x-auto">
        {services.length === 0 && <span className="truncate px-3 font-semibold">{name}</span>}
        {services.map(({ account, name }) => (
          <Button
            key={account}
            size="sm"
            variant="ghost"
            aria-current={account === status?.account || undefined}
            className="max-w-48 -outline-offset-2 aria-[current]:bg-selected aria-[current]:text-foreground"
            onClick={() => session.use({ t: 'switch', account })}
          >
            <span className="truncate">{name}</span>
          </Button>
        ))}
      </nav>
      {state.isAuthorized && (
        <>
          <select
            aria-label={words.quality}
            className={SELECT}
            value={look.quality}
            onChange={({ target }) => session.setLook({ quality: target.value as LiveViewQuality })}
          >
            {(state.hasProfiles ? LIVE_VIEW_V2_QUALITIES : LIVE_VIEW_QUALITY_MODES).map((quality) => (
              <option key={quality} value={quality}>
                {words.qualities[quality]}
              </option>
            ))}
          </select>
          <SegmentedControl
            size="sm"
            label={words.size}
            value={look.fit}
            options={LIVE_VIEW_FITS.map((value) => ({ value, label: words.fits[value] }))}
            onChange={(fit) => session.setLook({ fit })}
          />
          <select
            aria-label={words.zoom}
            className={SELECT}
            value={look.zoom}
            onChange={({ target }) => session.setLook({ zoom: Number(target.value) })}
          >
            {ZOOMS.map((zoom) => (
              <option key={zoom} value={zoom}>{`${zoom * 100}%`}</option>
            ))}
          </select>
          <Button size="sm" variant="ghost" disabled={!state.stats} onClick={() => copy(diagnosticsOf(state))}>
            {copied ? texts.common.copied : words.copyDiagnostics}
          </Button>
        </>
      )}
      <Button size="sm" onClick={session.end}>
        {words.end}
      </Button>
    </div>
  );
}
