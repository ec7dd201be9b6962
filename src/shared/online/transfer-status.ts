// What the page is told of transfers, of the user's other computers and of this one's key.
import type { TransferError, TransferErrorCode } from './transfer-contract';

export const TRANSFER_MODES = ['move', 'copy'] as const;
export type TransferMode = (typeof TRANSFER_MODES)[number];
export const TRANSFER_PLATFORMS = ['win32', 'darwin', 'linux'] as const;
export type TransferPlatformName = (typeof TRANSFER_PLATFORMS)[number];

export const TRANSFER_ACTIVE_PHASES = [
  'preparing',
  'encrypting',
  'uploading',
  'waiting',
  'downloading',
  'decrypting',
  'importing',
  'cleaning_up',
] as const;
export const TRANSFER_PHASES = [...TRANSFER_ACTIVE_PHASES, 'done', 'failed', 'canceled'] as const;
export type TransferPhase = (typeof TRANSFER_PHASES)[number];
export const isTransferPhaseActive = (phase: TransferPhase | null | undefined) =>
  TRANSFER_ACTIVE_PHASES.some((active) => active === phase);

const FINAL = ['imported', 'failed', 'rejected', 'canceled', 'expired'] as const;
/** As the server keeps it. */
export const TRANSFER_STATES = ['uploading', 'ready', 'accepted', ...FINAL] as const;
export type TransferState = (typeof TRANSFER_STATES)[number];
export const isFinalState = (status: TransferState) => FINAL.some((final) => final === status);
/** The whole package is on the server, and the receiver has not finished with it. */
export const isAwaitingImport = (status: TransferState) => status === 'ready' || status === 'accepted';

export const TRANSFER_REASONS = [
  'key_changed',
  'target_revoked',
  'sender_revoked',
  'import_failed',
  'decrypt_failed',
  'incompatible',
] as const;
export type TransferReason = (typeof TRANSFER_REASONS)[number];

export const KNOWN_WARNINGS = ['whatsapp_single_session', 'reverification', 'network_secrets_missing'] as const;
export type ServiceWarning = (typeof KNOWN_WARNINGS)[number];

export type TransferredService = {
  sourceId: string;
  type: string;
  name: string;
  bytes: number;
  warnings: ServiceWarning[];
};

export type OutgoingTransfer = {
  /** Null until the server knows it. */
  id: string | null;
  localId: string;
  to: { desktopClientId: string; name: string };
  mode: TransferMode;
  services: TransferredService[];
  status: TransferState | null;
  phase: TransferPhase;
  totalBytes: number;
  createdAt: string;
  expiresAt: string | null;
  error: TransferError | null;
};

export type IncomingTransfer = {
  id: string;
  from: { desktopClientId: string; name: string; platform: TransferPlatformName };
  mode: TransferMode;
  /** Null while the package cannot be opened. */
  services: TransferredService[] | null;
  totalBytes: number;
  createdAt: string;
  expiresAt: string;
  status: TransferState;
  phase: TransferPhase | null;
  error: TransferError | null;
};

export type TransferBlockReason = 'signed_out' | 'secure_storage' | 'not_implemented';
export type TransferStatus = {
  available: boolean;
  reason: TransferBlockReason | null;
  deviceKey: { fingerprint: string; registered: boolean } | null;
  incomingCount: number;
  outgoing: OutgoingTransfer[];
  /** The transfer whose notice the user clicked last. */
  attention?: { incomingId: string; at: string } | null;
};

export type PeerPin = 'new' | 'trusted' | 'changed';
export type TransferPeer = {
  desktopClientId: string;
  name: string;
  platform: TransferPlatformName;
  appVersion: string;
  online: boolean | null;
  lastSeenAt: string;
  /** When it got its key, which is right after its sign-in. */
  signedInAt: string | null;
  /** Computed on this computer. Null, like `pin`, unless the peer is `supported`. */
  keyFingerprint: string | null;
  supported: boolean;
  pin: PeerPin | null;
};

export type TransferDirection = 'incoming' | 'outgoing';
export type TransferProgress = {
  /** An outgoing transfer's local id, or an incoming one's id. */
  key: string;
  direction: TransferDirection;
  phase: TransferPhase;
  bytesDone: number;
  bytesTotal: number;
  serviceId: string | null;
};

export type TransferHistoryEntry = {
  id: string;
  direction: TransferDirection;
  mode: TransferMode;
  status: TransferState;
  peerName: string;
  serviceNames: string[];
  totalBytes: number;
  createdAt: string;
  finishedAt: string | null;
  reason: TransferReason | null;
  error?: TransferErrorCode | null | undefined;
  /** A move was reported as imported without a valid proof, so nothing was deleted here. */
  sourceKept?: boolean | null | undefined;
};
