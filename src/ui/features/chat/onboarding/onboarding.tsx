// The first steps on this computer: register it as the account's first device, link it to another one, or start over
// after all were lost. The stage leaves this screen once the account is ready.
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { defaultDeviceLabel } from '../format/device-name';
import { BrandRibbon } from '../pieces/brand-ribbon';
import { IdentityResetForm } from '../settings/identity-reset-form';
import { useFocusRescue } from '../stage/use-focus-rescue';
import { useSlotInvoke } from '../store/account-slot';
import { chatState } from '../store/chat-store';
import { BackLink } from './back-link';
import { IntroView } from './intro-view';
import { LinkView } from './link-view';
import { NameStep } from './name-step';
import { UsernameStep } from './username-step';

export type OnboardingView = 'intro' | 'name' | 'username' | 'link' | 'reset';

/** A code that this computer shows may outlive the screen. */
const firstView = (): OnboardingView => {
  const { linkOffer, status } = chatState();
  return linkOffer && status.link?.state === 'waiting' ? 'link' : 'intro';
};

function Card({ children }: { children: ReactNode }) {
  const area = useRef<HTMLElement>(null);
  useFocusRescue(area); // each step takes the button away that led to it
  return (
    <div className="flex min-h-0 flex-1 overflow-y-auto">
      <section
        ref={area}
        tabIndex={-1}
        className="m-auto flex w-full max-w-[480px] flex-col gap-4 px-8 py-8 outline-none [@media(max-height:639px)]:gap-3 [@media(max-height:639px)]:py-4"
      >
        {/* The buttons must be in sight without scrolling, also in the smallest window. */}
        <BrandRibbon size={64} className="mx-auto [@media(max-height:639px)]:hidden" />
        {children}
      </section>
    </div>
  );
}

export function Onboarding() {
  const translator = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const [view, setView] = useState(firstView);
  const [profile, setProfile] = useState<HvChatProfile | null>(null);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  // Here, so that they outlive a step back.
  const [name, setName] = useState<string | null>(null);
  const [username, setUsername] = useState('');
  const [deviceName, setDeviceName] = useState(() => defaultDeviceLabel(translator));

  const readProfile = useCallback(async () => {
    const answer = await invoke('readProfile');
    setFailure(answer.ok ? null : answer);
    if (answer.ok) setProfile(answer.value);
  }, [invoke]);
  useEffect(() => void readProfile(), [readProfile]);

  function renderView() {
    switch (view) {
      case 'name':
        return (
          <NameStep
            name={name ?? profile?.display_name ?? profile?.suggested_display_name ?? ''}
            onName={setName}
            onBack={() => setView('intro')}
            onSaved={(saved) => {
              setProfile(saved);
              setView('username');
            }}
          />
        );
      case 'username':
        return (
          <UsernameStep
            profile={profile}
            onClaimed={setProfile}
            typed={username}
            onTyped={setUsername}
            deviceName={deviceName}
            onDeviceName={setDeviceName}
            onView={setView}
          />
        );
      case 'link':
        return <LinkView deviceName={deviceName} onDeviceName={setDeviceName} onBack={() => setView('intro')} />;
      case 'reset':
        return (
          <>
            <BackLink onBack={() => setView('intro')} />
            <IdentityResetForm heading />
          </>
        );
      default:
        return <IntroView profile={profile} failure={failure} onRetry={readProfile} onView={setView} />;
    }
  }

  return <Card>{renderView()}</Card>;
}
