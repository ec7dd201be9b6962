// The way that the picture takes, and how good it can be.

import { Cpu, Film, Monitor, Smartphone, Upload, Wifi } from 'lucide-react';
import { LIVE_VIEW_V2, LIVE_VIEW_V2_MODES } from '../../../../../shared/sharing/live-view-limits';
import type { LiveViewStatus } from '../../../../../shared/sharing/live-view-status';
import { Callout } from '../../../../kit/controls/callout';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { useLiveViewTranslator } from '../live-view-translator';
import { ExplainedText, FactList } from './fact-list';
import { useLiveViewOptionSaver } from './save-options';

// As texts, so that sizes get no separator of thousands.
const BEST = {
  w: String(LIVE_VIEW_V2.maxCaptureLong),
  h: String(LIVE_VIEW_V2.maxCaptureShort),
  fps: LIVE_VIEW_V2.maxFps,
};
/**
 * Carries the long side and the frame rate but no short side: these are the values handed both to
 * the lead text of the classic mode and to the info of its switch.
 */
const CLASSIC = { w: String(LIVE_VIEW_V2_MODES.klasik.maxLong), fps: LIVE_VIEW_V2_MODES.klasik.maxFps };

/** What keeps a direct connection in the local network from being made. */
function liveViewPolicyNote({ relayOnly, inputPolicy, compat }: LiveViewStatus) {
  // The order of these checks is the order of importance, since a single reason is named at a
  // time. With relayOnly and compat both on, the answer is 'relayOnly', and 'compat' comes up only
  // once relayOnly is off and the input policy is not 'strict'.
  if (relayOnly) return 'relayOnly';
  if (inputPolicy === 'strict') return 'strict';
  // The words returned here are the last part of the text keys under lan.blockedBy, so a new
  // reason needs a text there too. Null means that no policy stands in the way.
  return compat ? 'compat' : null;
}

export const ConnectionTab = ({ status }: { status: LiveViewStatus }) => (
  <SettingsStack>
    <LiveViewConnectionOptions status={status} />
    <LiveViewQualitySection isClassic={status.compat} />
  </SettingsStack>
);

/**
 * Both switches show what status says and keep no copy of their own, so a switch moves when a new
 * status comes in, not when it is clicked.
 */
function LiveViewConnectionOptions({ status }: { status: LiveViewStatus }) {
  const { t } = useLiveViewTranslator();
  // One saver serves both switches, so isSaving disables the two together and a second change
  // can't be started from here while the first is under way.
  const { isSaving, save } = useLiveViewOptionSaver();
  // False while lanDirect is off and null when nothing blocks it, and React renders neither. The
  // warning thus shows only for a wish that is switched on but has no effect: lanDirect on with a
  // strict policy gives 'strict', while lanDirect off gives no note even then.
  const blocker = status.lanDirect && liveViewPolicyNote(status);
  return (
    <SettingsSection>
      <SwitchSetting
        anchor="liveView.relayOnly"
        label={t('options.relayOnly')}
        description={t('options.relayOnlyBody')}
        info={t('options.relayOnlyInfo')}
        checked={status.relayOnly}
        disabled={isSaving}
        onChange={(relayOnly) => void save({ relayOnly })}
      />
      <SwitchSetting
        anchor="liveView.lanDirect"
        label={t('lan.label')}
        description={t('lan.body')}
        info={t('lan.info')}
        checked={status.lanDirect}
        disabled={isSaving}
        onChange={(lanDirect) => void save({ lanDirect })}
      >
        {blocker && <Callout tone="warning">{t('lan.blocked', { reason: t(`lan.blockedBy.${blocker}`) })}</Callout>}
      </SwitchSetting>
    </SettingsSection>
  );
}

function LiveViewQualitySection({ isClassic }: { isClassic: boolean }) {
  const { t } = useLiveViewTranslator();
  const { isSaving, save } = useLiveViewOptionSaver();
  // From kilobits to whole megabits per second for the upload text, rounded to the nearest: a cap
  // of 2,400 would read as 2, one of 2,500 as 3.
  const relay = Math.round(LIVE_VIEW_V2.relayCapKbps / 1_000);
  // isClassic is the saved compat option, so the badge, the lead text and the switch change
  // together. When it is false, the section gets false as its action and BEST fills the lead.
  return (
    <SettingsSection
      title={t('quality.title')}
      action={isClassic && <StatusBadge tone="warning">{t('compat.chip')}</StatusBadge>}
    >
      <p className="px-4 py-3 text-body-sm">
        <ExplainedText
          text={isClassic ? t('quality.leadClassic', CLASSIC) : t('quality.lead', BEST)}
          info={t('quality.leadInfo')}
        />
      </p>
      <SwitchSetting
        anchor="liveView.compat"
        label={t('compat.label')}
        description={t('compat.body')}
        info={t('compat.info', CLASSIC)}
        checked={isClassic}
        disabled={isSaving}
        onChange={(compat) => void save({ compat })}
      />
      <div className="px-4 py-3">
        <h4 className="mb-2.5 font-medium text-body-sm">{t('quality.limits')}</h4>
        <FactList
          facts={[
            { Icon: Upload, text: t('quality.upload', { relay }), info: t('quality.uploadInfo') },
            { Icon: Wifi, text: t('quality.network') },
            { Icon: Cpu, text: t('quality.gpu'), info: t('quality.gpuInfo') },
            { Icon: Film, text: t('quality.video') },
            { Icon: Smartphone, text: t('quality.phone') },
            { Icon: Monitor, text: t('quality.samePc'), info: t('quality.samePcInfo') },
          ]}
        />
      </div>
    </SettingsSection>
  );
}
