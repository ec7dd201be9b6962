// Hosts that several services share, mostly those where people sign in.

/** A domain with every host below it. Both patterns, since the blocker takes "*." for the hosts below alone. */
export const site = (domain: string): readonly string[] => [domain, `*.${domain}`];

/** The sites of a brand that has one domain a country. */
export const countryHosts = (brand: string, endings: readonly string[]) =>
  endings.flatMap((ending) => site(`${brand}.${ending}`));

export const GOOGLE_HOSTS = [...site('google.com'), ...site('google.co.id'), 'accounts.youtube.com'];
export const YOUTUBE_HOSTS = [...site('youtube.com'), 'youtu.be'];
export const FACEBOOK_HOSTS = site('facebook.com');
export const INSTAGRAM_HOSTS = site('instagram.com');
export const TIKTOK_HOSTS = site('tiktok.com');
export const ATLASSIAN_HOSTS = [...site('atlassian.com'), ...site('atlassian.net')];

export const OAUTH_GOOGLE = ['accounts.google.com'];
export const OAUTH_APPLE = ['appleid.apple.com'];
export const OAUTH_FACEBOOK = ['www.facebook.com', 'm.facebook.com', 'web.facebook.com'];
export const OAUTH_GITHUB = ['github.com'];
export const OAUTH_GITLAB = ['gitlab.com'];
export const MICROSOFT_LOGIN = [
  'login.live.com',
  'signup.live.com',
  'account.live.com',
  'account.microsoft.com',
  'login.microsoft.com',
  'login.microsoftonline.com',
  '*.microsoftonline.com',
];

export const OUTLOOK_HOSTS = [
  'outlook.live.com',
  'outlook.office.com',
  'outlook.office365.com',
  'outlook.cloud.microsoft',
  '*.live.com',
  ...MICROSOFT_LOGIN,
];
