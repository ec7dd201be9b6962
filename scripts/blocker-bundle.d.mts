// What tests use of the build step, to make bundles of their own.
export type FilterList = Record<'id' | 'name' | 'url' | 'homepage' | 'license' | 'attribution' | 'text', string> & {
  part: 'ads' | 'trackers';
};
export function encodeBundle(engineVersion: number, parts: ReadonlyArray<readonly [string, Uint8Array]>): Buffer;
export function writeBundle(folder: string, found: { snapshot: string; lists: readonly FilterList[] }): Promise<void>;
