// How a frame is written and measured.
export type OutgoingFrame = { readonly v: number; readonly type: string };

export const encodeFrame = (frame: object): string => JSON.stringify(frame);
export const byteLength = (text: string): number => Buffer.byteLength(text);
