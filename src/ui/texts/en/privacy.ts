import type { privacy as twin } from '../id/privacy';
import { privacyLock, strength } from './privacy-lock';

export const privacy: typeof twin = {
  tabs: { lock: 'App lock', services: 'Service lock', adblock: 'Ads & trackers', privacy: 'Privacy' },
  lock: privacyLock,
  strength,
  webrtc: {
    title: 'IP address protection',
    toggle: 'Prevent IP leaks through WebRTC',
    body: 'Only for services that use a proxy or VPN. Calls may fail to connect.',
    info: 'Voice and video calls (WebRTC) can reveal your real IP address even behind a proxy or VPN. This forces WebRTC through the proxy.',
  },
  adblock: {
    enabled: 'Block ads and trackers',
    enabledBody: 'Applies to services that use the default setting.',
    enabledInfo: 'Each service can override this (Use default, Always on, or Off) in its own settings.',
    trackers: 'Also block trackers',
    trackersBody: 'Scripts that follow your activity across sites.',
    trackersInfo: 'For example analytics and ad pixels. Only applies when the blocker is on for that service.',
    statsTitle: 'Blocked since the app opened',
    statsTotal: { one: '{count} request', other: '{count} requests' },
    statsNone: 'Nothing blocked yet in this session.',
    statsPerService: { one: '{count} blocked', other: '{count} blocked' },
    statsOthers: { one: '+{count} more service', other: '+{count} more services' },
    lists: 'EasyList, EasyPrivacy, and ABPindo filter lists · version {version}',
    listsNamed: 'Filter lists: {names} · {rules} · version {version}',
    rulesCount: { one: '{count} rule', other: '{count} rules' },
    listsMissing: 'The filter lists aren’t loaded, so the blocker isn’t working yet. Try restarting the app.',
    safety:
      'A service’s main page and its core addresses (such as web.whatsapp.com) are never blocked, so services keep working normally.',
    modeDefault: 'Use default',
    modeOn: 'Always on',
    modeOff: 'Off',
  },
};
