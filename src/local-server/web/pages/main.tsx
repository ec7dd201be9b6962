// The portal and the dashboard. Each address is a page of its own; links load it anew.
import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import type { Visitor } from '../contract';
import { Dashboard } from './dashboard/dashboard';
import { LiveView } from './live-view/live-view';
import { Portal } from './parts/page';
import { Account } from './portal/account';
import { Assistant } from './portal/assistant';
import { DeviceCode } from './portal/device-code';
import { Devices } from './portal/devices';
import { Download } from './portal/download';
import { Notifications } from './portal/notifications';
import { Security } from './portal/security';
import { Handoff, Login, SignIn, SignUp } from './portal/sign-in';
import { Team } from './portal/team';
import { TeamInvitation } from './portal/team-invitation';
import { ask } from './server';
import { chooseLanguage } from './texts/texts';
import './pages.css';

// The server names these addresses too, in ../page-files.ts.
const FOR_ANYONE: Record<string, ComponentType<{ visitor: Visitor | null }>> = {
  '/login': Login,
  '/daftar': SignUp,
  '/device': DeviceCode,
  '/auth/handoff': Handoff,
  '/unduh': Download,
  '/desktop/': Download,
};
const FOR_SIGNED_IN: Record<string, ComponentType<{ visitor: Visitor }>> = {
  '/live-view': LiveView,
  '/tim': Team,
  '/tim/undangan': TeamInvitation,
  '/perangkat': Devices,
  '/ai': Assistant,
  '/notifikasi': Notifications,
  '/akun': Account,
  '/akun/keamanan': Security,
  '/account/security': Security,
};

function Page({ visitor }: { visitor: Visitor | null }) {
  const Open = FOR_ANYONE[location.pathname];
  if (Open) return <Open visitor={visitor} />;
  if (!visitor) return <SignIn />;
  // A service's own addresses: its inbox, and its live view.
  const Inside = FOR_SIGNED_IN[location.pathname] ?? (location.pathname.endsWith('/live') ? LiveView : Dashboard);
  return (
    <Portal visitor={visitor}>
      <Inside visitor={visitor} />
    </Portal>
  );
}

const visitor = await ask<Visitor | null>('visitor').catch(() => null);
chooseLanguage(visitor?.account.locale);
createRoot(document.getElementById('root')!).render(<Page visitor={visitor} />);
