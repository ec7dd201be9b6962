// Which ringing calls get a banner, and what is said of them.
import type { CallView } from '../../../../../shared/sharing/call-status';
import { createUiStore } from '../../../../state/store/ui-store';
import type { CallsTranslator } from '../calls-translator';
import { callServiceName } from '../open-call';

const MAX_DISMISSED = 64;

/** The ids of the calls whose banners the user has hidden. */
export const callsBannerStore = createUiStore<{ dismissed: readonly string[] }>({ dismissed: [] });

export const dismissCallBanner = (id: string) =>
  callsBannerStore.setState(({ dismissed }) => ({
    dismissed: [...dismissed.filter((known) => known !== id), id].slice(-MAX_DISMISSED),
  }));

export const isRinging = ({ state }: CallView) => state === 'ringing';

/** Whoever looks at the service sees it ring there. */
export const bannerCalls = (calls: readonly CallView[], serviceInFront: string | null, dismissed: readonly string[]) =>
  calls.filter((call) => isRinging(call) && call.instanceId !== serviceInFront && !dismissed.includes(call.id));

const TITLES = {
  video: 'banner.incomingVideo',
  voice: 'banner.incomingVoice',
  unknown: 'banner.incoming',
} as const;
export const incomingCallText = ({ t }: CallsTranslator, { kind }: CallView) => t(TITLES[kind]);

export const callAnnouncement = ({ t }: CallsTranslator, call: CallView) => {
  const service = callServiceName(call);
  return call.caller ? t('banner.announceCaller', { service, caller: call.caller }) : t('banner.announce', { service });
};
