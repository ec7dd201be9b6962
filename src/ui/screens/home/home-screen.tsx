// What the content area shows while no service is open: the overview, or the first steps before there is anything to see.
import { lazy, Suspense, useState } from 'react';
import { CrashScreen } from '../../kit/controls/crash-screen';
import { ErrorBoundary } from '../../kit/controls/error-boundary';
import { useDialogStore } from '../../logic/dialogs/dialog-store';
import { useTeamMemberships } from '../../state/live-resources/team-status';
import { useAppStore } from '../../state/store/app-store';
import { HomeDashboard } from './home-dashboard';
import './home.css';

/**
 * Picks one of three views from the stored services, the onboarding flag of the dialog store, the
 * team memberships and one local flag. The dashboard needs at least one service and no running
 * onboarding. Otherwise a team member gets the team's welcome first, and everyone else the
 * onboarding. These two load on demand, so they sit inside a Suspense and an error boundary whose
 * crash screen can reset them.
 */
const TeamWelcome = lazy(async () => ({ default: (await import('../../features/sharing/team/welcome')).TeamWelcome }));
/**
 * React's lazy needs a module with a default export, so the named export is wrapped into one.
 */
const Onboarding = lazy(async () => ({ default: (await import('../onboarding/onboarding')).Onboarding }));

export function HomeScreen() {
  const hasServices = useAppStore(({ services }) => services.length > 0);
  const isOnboarding = useDialogStore((state) => state.onboarding);
  const isInTeam = useTeamMemberships().length > 0;
  // Nothing here sets this back to false, so the choice holds until the screen unmounts.
  const [wantsOwn, setWantsOwn] = useState(false);
  return (
    <div className="absolute inset-0 overflow-y-auto bg-canvas" data-testid="home-screen">
      <div aria-hidden className="home-backdrop pointer-events-none absolute inset-x-0 top-0 h-130 max-h-full" />
      <div className="relative grid min-h-full grid-cols-1">
        {hasServices && !isOnboarding ? (
          <HomeDashboard />
        ) : (
          <ErrorBoundary fallback={(_, reset, isReported) => <CrashScreen onReset={reset} reported={isReported} />}>
            <Suspense>
              {isInTeam && !wantsOwn && !isOnboarding ? (
                <TeamWelcome onAddOwn={() => setWantsOwn(true)} />
              ) : (
                <Onboarding />
              )}
            </Suspense>
          </ErrorBoundary>
        )}
      </div>
    </div>
  );
}
