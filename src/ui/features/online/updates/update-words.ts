// The texts of updates, and what the screens make of the status.
import { compareAppVersions } from '../../../../shared/base/app-version';
import {
  rejectionOffersDownloads,
  UPDATE_REJECT_REASONS,
  type UpdateRejectReason,
} from '../../../../shared/online/release-manifest';
import { sitePages } from '../../../../shared/online/site-pages';
import type { UpdateStatus } from '../../../../shared/online/update-status';
import { useAppStore } from '../../../state/store/app-store';
import { namespaceTranslator } from '../../../texts/dictionaries';
import { selectUiLanguage } from '../../../texts/ui-translator';

const translatorFor = namespaceTranslator('updates');
export type UpdatesTranslator = ReturnType<typeof translatorFor>;
/**
 * For components: subscribes to the language, so texts change with it. The getter below reads the
 * language once, for code that runs outside a render, such as setBeta.
 */
export const useUpdatesTranslator = () => translatorFor(useAppStore(selectUiLanguage));
export const getUpdatesTranslator = () => translatorFor(selectUiLanguage(useAppStore.getState()));

export const useSitePages = () => sitePages(useAppStore(({ appInfo }) => appInfo.site));

export const readyToastId = (version: string) => `update-ready-${version}`;

/**
 * Gives a whole number from 0 to 100: null becomes 0, 45.6 becomes 46 and 120 becomes 100. Callers
 * that need a fraction divide by 100.
 */
export const updateProgressPercent = ({ progress }: Pick<UpdateStatus, 'progress'>) =>
  Math.min(100, Math.max(0, Math.round(progress ?? 0)));

/**
 * A reason that is not in the list gets the text of `other`, so no text key is built from an
 * unknown string.
 */
export function rejectedReasonText({ t }: UpdatesTranslator, reason: string): string {
  const known: UpdateRejectReason | undefined = UPDATE_REJECT_REASONS.find((one) => one === reason);
  return t(`rejected.reasons.${known ?? 'other'}`);
}

/** What a refused update means for the person. `place` names the text's length: a banner has more room than a card. */
export function rejectedAdvice(
  { t }: UpdatesTranslator,
  { version, reason }: { version: string; reason: string },
  place: 'body' | 'bannerBody' | 'settingsBody',
  page: string,
): string {
  // This reason has its own two texts, chosen before the question of downloads; they take no
  // `page`, and the banner and the settings share one.
  if (reason === 'cannot_start')
    return t(place === 'body' ? 'rejected.bodyCannotStart' : 'rejected.cannotStart', { version });
  // The key is put together from place and answer: 'settingsBody' gives
  // `rejected.settingsBodyDownloads` or `rejected.settingsBody`, so both must exist for each
  // place.
  const needsDownload = rejectionOffersDownloads(reason as UpdateRejectReason);
  return t(needsDownload ? `rejected.${place}Downloads` : `rejected.${place}`, { version, page });
}

export type PillKind = 'ready' | 'downloading' | 'available';

/** `hidden` are the kinds and versions that the person has put away. */
export function updatePillState(
  status: UpdateStatus,
  isAutomatic: boolean,
  hidden: readonly string[],
): PillKind | null {
  const { state, version, seenVersion } = status;
  if (version === null) return null;
  // A downloaded version is judged by seenVersion alone; `hidden` counts only for the other kinds.
  if (state === 'downloaded') return version === seenVersion ? null : 'ready';
  // An available version gives a pill only while automatic updates are off. Downloading shows in
  // both modes.
  const kind = state === 'downloading' ? state : state === 'available' && !isAutomatic ? state : null;
  return kind && !hidden.includes(`${kind} ${version}`) ? kind : null;
}

export type MandatoryPhase =
  'manual' | 'ready' | 'downloading' | 'available' | 'too-old' | 'error' | 'not-available' | 'checking';

/** Where the way to the required version stands. */
export function mandatoryPhase({ state, version }: UpdateStatus, required: string | null): MandatoryPhase {
  if (state === 'disabled') return 'manual';
  if (state === 'error' || state === 'not-available') return state;
  if (state === 'idle' || state === 'checking') return 'checking';
  // A prerelease ranks below its release, so 0.6.0-beta.1 is too old for 0.6.0. Without either
  // version there is nothing to compare, and the state decides.
  if (version && required && compareAppVersions(version, required) < 0) return 'too-old';
  return state === 'downloaded' ? 'ready' : state;
}
