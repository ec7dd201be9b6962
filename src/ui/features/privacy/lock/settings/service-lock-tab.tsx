// The settings' tab for what gets locked, and for how locked services behave.
import { useState } from 'react';
import { resolveLockUx } from '../../../../../shared/privacy/lock-rules';
import { RadioCards, type RadioCardsProps } from '../../../../kit/controls/radio-cards';
import type { PrivacyTab } from '../../../../kit/settings-pages/section-screen';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SettingAnchor, SettingRow, SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../../logic/actions/settings';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { AppLockDialog, type LockDialogMode } from './app-lock-dialog';
import { ProtectedServicesList } from './protected-services-list';

/**
 * `ariaLabel` serves twice: as the visible label of the row and, through the spread, as the name
 * of the radio group. `columns` stands before the spread, so a caller's own value would win.
 * `Value` ties the choice that `onChange` gets to the values of the options.
 */
const CardsSetting = <Value extends string>({ anchor, ...cards }: RadioCardsProps<Value> & { anchor: string }) => (
  <SettingAnchor id={anchor}>
    <SettingRow label={cards.ariaLabel} variant="stacked">
      <RadioCards columns={2} {...cards} />
    </SettingRow>
  </SettingAnchor>
);

/**
 * Puts the boolean `lock.app` on two cards: true selects 'app', false selects 'services'. A choice
 * is turned back into the boolean, and the patch names no other lock setting.
 */
function LockScopeSetting() {
  const { t } = useTranslator();
  const locksApp = useAppStore((state) => state.settings.lock.app);
  // No visible label here, unlike in `CardsSetting`: the section around it already carries the
  // same title, so the text serves only as the group's accessible name.
  return (
    <SettingAnchor id="privacy.lockScope">
      <div className="px-4 py-3">
        <RadioCards
          ariaLabel={t('lock.settings.card.whatTitle')}
          columns={2}
          value={locksApp ? 'app' : 'services'}
          onChange={(scope) => void updateSettings({ lock: { app: scope === 'app' } })}
          options={[
            { value: 'app', title: t('lock.settings.card.whatApp'), description: t('privacy.lock.intro') },
            {
              value: 'services',
              title: t('lock.settings.card.whatServices'),
              description: t('lock.settings.scopeBody'),
            },
          ]}
        />
      </div>
    </SettingAnchor>
  );
}

/**
 * Offers to lock services again together with the app or as soon as one is left. The text of the
 * first card depends on the app's own auto-lock time, so it changes when that setting does.
 */
function ServiceRelockSetting() {
  const { t, tp } = useTranslator();
  const { serviceRelock, autoLockMinutes } = useAppStore((state) => state.settings.lock);
  // Zero minutes stands for no automatic lock and needs its own text, since the other one would
  // speak of locking after 0 minutes. For 5, `tp` first forms the phrase for five minutes, which
  // then fills `minutes` in the sentence.
  const withAppBody =
    autoLockMinutes === 0
      ? t('lock.settings.relockWithAppBodyNever')
      : t('lock.settings.relockWithAppBody', { minutes: tp('lock.settings.minutes', autoLockMinutes) });
  return (
    <CardsSetting
      anchor="privacy.serviceRelock"
      ariaLabel={t('lock.settings.relock')}
      value={serviceRelock}
      onChange={(choice) => void updateSettings({ lock: { serviceRelock: choice } })}
      options={[
        { value: 'with_app', title: t('lock.settings.relockWithApp'), description: withAppBody },
        {
          value: 'on_leave',
          title: t('lock.settings.relockOnLeave'),
          description: t('lock.settings.relockOnLeaveBody'),
        },
      ]}
    />
  );
}

/**
 * The store hook is called right inside a prop. That is allowed because it runs on every render;
 * it must not end up behind a condition or in a callback. The values of the cards are stored as
 * they are, without mapping.
 */
function LockedServiceNotificationsSetting() {
  const { t } = useTranslator();
  return (
    <CardsSetting
      anchor="privacy.serviceNotifications"
      ariaLabel={t('lock.settings.notifications')}
      value={useAppStore((state) => state.settings.lock.serviceNotifications)}
      onChange={(serviceNotifications) => void updateSettings({ lock: { serviceNotifications } })}
      options={[
        {
          value: 'hidden',
          title: t('lock.settings.notificationsHidden'),
          description: t('lock.settings.notificationsHiddenBody'),
        },
        {
          value: 'muted',
          title: t('lock.settings.notificationsMuted'),
          description: t('lock.settings.notificationsMutedBody'),
        },
      ]}
    />
  );
}

/**
 * Before a secret exists, this shows just the list of services with its set-up button, in a
 * section without a title. Once the store reports `configured`, the section gets its title and the
 * scope cards, and the settings for relocking, unlocking and notifications appear below.
 */
function LockScopeCards() {
  const { t } = useTranslator();
  const isConfigured = useAppStore((state) => state.lock.configured);
  // The switch shows what `resolveLockUx` makes of the settings, not the raw field, while a click
  // writes the raw `unlockActiveWithApp`. Reading the field directly could show something else
  // than the resolved rule.
  const unlocksActive = useAppStore((state) => resolveLockUx(state.settings.lock).unlockActiveWithApp);
  // Null means closed, and 'setup' is the only mode opened from here. The dialog is rendered
  // outside the `isConfigured` blocks, so it stays mounted when `configured` turns true while it
  // is still open.
  const [mode, setMode] = useState<LockDialogMode | null>(null);
  // While `isConfigured` is false, the spread gets `false` and adds no props at all.
  return (
    <SettingsStack>
      <SettingsSection
        {...(isConfigured && { title: t('lock.settings.card.whatTitle'), info: t('lock.settings.scopeInfo') })}
      >
        {isConfigured && <LockScopeSetting />}
        <ProtectedServicesList onSetUp={() => setMode('setup')} />
      </SettingsSection>
      {isConfigured && (
        <>
          <SettingsSection title={t('lock.settings.card.whenTitle')}>
            <ServiceRelockSetting />
            <SwitchSetting
              anchor="privacy.unlockActive"
              label={t('lock.settings.unlockActive')}
              description={t('lock.settings.unlockActiveBody')}
              checked={unlocksActive}
              onChange={(unlockActiveWithApp) => void updateSettings({ lock: { unlockActiveWithApp } })}
            />
          </SettingsSection>
          <SettingsSection title={t('lock.settings.card.whileTitle')}>
            <LockedServiceNotificationsSetting />
          </SettingsSection>
        </>
      )}
      <AppLockDialog mode={mode} onClose={() => setMode(null)} />
    </SettingsStack>
  );
}

/**
 * Each `id` must equal the `anchor` or SettingAnchor id of a setting above or in the services
 * list, or a search hit has no place to point to. Apart from 'privacy.serviceLock', these anchors
 * exist only once a secret is configured. Titles and descriptions are text keys, as no translator
 * is at hand when the module loads; the keywords are literal words in Indonesian and English.
 */
export const serviceLockTab: PrivacyTab = {
  label: 'privacy.tabs.services',
  Panel: LockScopeCards,
  search: [
    {
      id: 'privacy.lockScope',
      title: 'lock.settings.scope',
      description: 'lock.settings.scopeBody',
      info: ['lock.settings.scopeInfo'],
      keywords: ['cakupan', 'scope', 'kunci'],
    },
    {
      id: 'privacy.serviceLock',
      title: 'lock.settings.servicesTitle',
      description: 'lock.settings.servicesBody',
      keywords: ['kunci layanan', 'service lock'],
    },
    {
      id: 'privacy.serviceRelock',
      title: 'lock.settings.relock',
      keywords: ['kunci lagi', 'relock', 'otomatis', 'automatic', 'menit', 'minutes'],
    },
    {
      id: 'privacy.unlockActive',
      title: 'lock.settings.unlockActive',
      description: 'lock.settings.unlockActiveBody',
      keywords: ['buka sekali', 'unlock once', 'sekaligus', 'layanan'],
    },
    {
      id: 'privacy.serviceNotifications',
      title: 'lock.settings.notifications',
      keywords: ['notifikasi', 'notifications', 'sembunyikan', 'hide', 'bisukan', 'mute'],
    },
  ],
};
