// Some services want Firefox. It has no `navigator.userAgentData`, which would give Chromium away.
export const claimsFirefox = (userAgent: string) =>
  /\bGecko\/\d+ Firefox\/\d/.test(userAgent) && !/\b(?:Chrome|Chromium|Edg)\//.test(userAgent);

export function hideUserAgentData() {
  if (claimsFirefox(navigator.userAgent)) Reflect.deleteProperty(Navigator.prototype, 'userAgentData');
}
