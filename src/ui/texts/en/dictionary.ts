// All English texts; loaded when somebody needs them.
import type { Dictionary } from '../id/dictionary';
import { a11y } from './a11y';
import { account } from './account';
import { activity, capability } from './activity';
import { backup } from './backup';
import { boot } from './boot';
import { calls } from './calls';
import { common } from './common';
import { content } from './content';
import { diagnostics } from './diagnostics';
import { downloads } from './downloads';
import { home } from './home';
import { hub } from './hub';
import { liveview } from './live-view';
import { lock } from './lock';
import { network } from './network';
import { owner } from './owner';
import { palette } from './palette';
import { privacy } from './privacy';
import { privacyScreen } from './privacy-screen';
import { screenShare } from './screen-share';
import { sendguard } from './sendguard';
import { serviceSettings } from './service-settings';
import { addService, urlError } from './services';
import { appearance, settings } from './settings';
import { shortcuts } from './shortcuts';
import { sidebar } from './sidebar';
import { status } from './status';
import { sync } from './sync';
import { tasks } from './tasks';
import { team } from './team';
import { time } from './time';
import { titlebar } from './titlebar';
import { toast, toastLane } from './toast';
import { find, homebar, topbar } from './topbar';
import { transfer } from './transfer';
import { updates } from './updates';
import { workspaces } from './workspaces';

export const en: Dictionary = {
  common,
  boot,
  titlebar,
  sidebar,
  status,
  hub,
  topbar,
  content,
  home,
  palette,
  addService,
  capability,
  urlError,
  serviceSettings,
  settings,
  activity,
  time,
  toast,
  toastLane,
  homebar,
  a11y,
  workspaces,
  lock,
  find,
  downloads,
  shortcuts,
  tasks,
  appearance,
  network,
  privacy,
  privacyScreen,
  diagnostics,
  account,
  owner,
  sync,
  backup,
  transfer,
  sendguard,
  liveview,
  calls,
  screenShare,
  team,
  updates,
};
