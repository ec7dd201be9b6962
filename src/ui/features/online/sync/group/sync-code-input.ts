// A sync code as people type and paste it.
const PREFIX = 'HVS1';
const BODY_CHARS = 32;
const WHOLE_CODE = /^(?:HVS1)?([0-9A-HJKMNP-TV-Z]{32})$/;

export const SYNC_CODE_PLACEHOLDER = `${PREFIX}-XXXX-XXXX…`;

const normalize = (text: string) => text.toUpperCase().replace(/O/g, '0').replace(/[IL]/g, '1');
const inGroups = (text: string) => (text.match(/.{1,4}/g) ?? []).join('-');

export function formatSyncCodeInput(typed: string): string {
  const text = normalize(typed.replace(/[^A-Za-z0-9]/g, ''));
  return inGroups(text.slice(0, BODY_CHARS + (text.startsWith(PREFIX) ? PREFIX.length : 0)));
}

/** Answers the code in its full form, or null. */
export function parseSyncCodeInput(typed: string): string | null {
  const body = WHOLE_CODE.exec(normalize(typed.replace(/[\s-]/g, '')))?.[1];
  return body ? inGroups(PREFIX + body) : null;
}
