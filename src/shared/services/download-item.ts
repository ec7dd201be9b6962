// One entry of the download list.
export type DownloadState = 'progressing' | 'paused' | 'completed' | 'cancelled' | 'interrupted';

export type DownloadItem = {
  readonly id: string;
  readonly filename: string;
  readonly sourceHost: string | null;
  readonly serviceId: string | null;
  readonly state: DownloadState;
  readonly receivedBytes: number;
  /** 0 while unknown. */
  readonly totalBytes: number;
  readonly savePath: string | null;
  readonly startedAt: string;
  readonly finishedAt: string | null;
  /** The kind of file can run as a program. */
  readonly dangerous?: boolean;
  /** The application itself stopped it. */
  readonly cancelReason?: 'not_visible';
};
