// Who is signed in, and whether the web dashboard may control this application.
import { CircleUserRound } from 'lucide-react';
import type { SectionScreen } from '../../../../kit/settings-pages/section-screen';
import { useIsAccountSuspended } from '../../../../state/live-resources/account-status';
import { AccountPage } from './account-page';

/**
 * Registers the account page with the settings: its icon, its tabs, a mark for attention and the
 * entries that the search can find. The keys of the tabs must match the panels that AccountPage
 * hands to its sub-tabs, profile and web. Keywords are in Indonesian and English together, so a
 * search in either language finds an entry whatever language is shown.
 */
export const accountSection: SectionScreen = {
  Icon: CircleUserRound,
  Page: AccountPage,
  // Calls a hook, so it must itself be called as one, on every render of the component that uses
  // it.
  useAttention: () => (useIsAccountSuspended() ? 'danger' : null),
  tabs: { profile: 'account.settings.tabs.profile', web: 'account.settings.tabs.web' },
  search: [
    {
      id: 'account',
      title: 'settings.tabs.account',
      description: 'account.settings.description',
      keywords: [
        ...['akun', 'account', 'keluar', 'logout', 'sign out', 'dasbor', 'dashboard', 'profil', 'profile'],
        ...['email', 'masuk', 'login', 'sign in'],
      ],
    },
    {
      id: 'account.webControl.toggle',
      title: 'account.webControl.toggle',
      description: 'account.webControl.toggleOn',
      info: ['account.webControl.toggleInfo'],
      keywords: ['dasbor', 'dashboard', 'jarak jauh', 'remote', 'browser'],
    },
    {
      id: 'account.signOut',
      title: 'account.settings.signOut',
      description: 'account.settings.signOutCard',
      keywords: ['keluar', 'logout', 'log out', 'sign out', 'hapus data lokal', 'remove local data'],
      primary: ['keluar', 'sign out'],
      tab: 'profile',
    },
  ],
};
