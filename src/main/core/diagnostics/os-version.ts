/** The numbers at the start of what a system calls its version: "6.5.0-14-generic" is 6.5.0. */
export const telemetryOsVersion = (text: string | null): string | undefined =>
  /^\s*v?(\d{1,3}(?:\.\d{1,6}){0,2})(?!\d)/.exec(text ?? '')?.[1];
