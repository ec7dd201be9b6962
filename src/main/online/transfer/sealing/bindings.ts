// What ties each sealed message to its two computers and to its place in the package.
import { TRANSFER_HPKE_INFO_LABEL } from '../../../../shared/online/transfer-contract';
import type { TransferMode } from '../../../../shared/online/transfer-status';

export const transferInfo = (senderId: string, targetId: string) =>
  Buffer.from([TRANSFER_HPKE_INFO_LABEL, senderId.toLowerCase(), targetId.toLowerCase()].join('\0'));

export const MANIFEST_SEQ = 0;
export const manifestAad = (mode: TransferMode, chunkCount: number, totalBytes: number) =>
  Buffer.from(`hv-transfer-v1:manifest:${mode}:${chunkCount}:${totalBytes}`);

export const chunkSeq = (index: number) => index + 1;
export const chunkAad = (index: number, chunkCount: number) =>
  Buffer.from(`hv-transfer-v1:chunk:${index}:${chunkCount}`);
