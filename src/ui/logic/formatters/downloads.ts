// What the screens say about downloads.
import type { DownloadItem } from '../../../shared/services/download-item';

/** By the ending of the file's name; the first list that has it wins. */
const DOWNLOAD_KINDS = {
  pdf: 'pdf',
  image: 'png jpg jpeg gif webp bmp svg heic avif ico tif tiff',
  video: 'mp4 mov mkv webm avi m4v 3gp',
  audio: 'mp3 wav ogg oga m4a flac aac opus',
  archive: 'zip rar 7z tar gz tgz bz2 xz',
  sheet: 'xls xlsx csv ods numbers',
  slides: 'ppt pptx odp key',
  doc: 'doc docx odt rtf txt md pages',
  exec: 'exe msi bat cmd ps1 vbs js jar scr lnk hta com reg app dmg sh appimage deb rpm',
} as const;
export type DownloadKind = keyof typeof DOWNLOAD_KINDS | 'other';

const kindOfEnding = new Map(
  Object.entries(DOWNLOAD_KINDS).flatMap(([kind, endings]) =>
    endings.split(' ').map((ending) => [ending, kind as DownloadKind] as const),
  ),
);

export function downloadKind(fileName: string): DownloadKind {
  const dot = fileName.lastIndexOf('.');
  return (dot > 0 && kindOfEnding.get(fileName.slice(dot + 1).toLowerCase())) || 'other';
}

export const isDownloadActive = ({ state }: Pick<DownloadItem, 'state'>) =>
  state === 'progressing' || state === 'paused';

type Progress = Pick<DownloadItem, 'state' | 'receivedBytes' | 'totalBytes'>;

/** 0 to 1; null while the size is not known. */
export function downloadProgressRatio({ state, receivedBytes, totalBytes }: Progress): number | null {
  if (state === 'completed') return 1;
  return totalBytes > 0 ? Math.min(1, Math.max(0, receivedBytes / totalBytes)) : null;
}

/** Of all downloads under way; the ratio counts those whose size is known. */
export function downloadProgressTotal(downloads: readonly Progress[]): { active: number; ratio: number | null } {
  const active = downloads.filter(isDownloadActive);
  const sized = active.filter(({ totalBytes }) => totalBytes > 0);
  const total = sized.reduce((sum, { totalBytes }) => sum + totalBytes, 0);
  const received = sized.reduce((sum, item) => sum + Math.min(item.receivedBytes, item.totalBytes), 0);
  return { active: active.length, ratio: total > 0 ? received / total : null };
}

export const sortDownloadsNewestFirst = <Item extends Pick<DownloadItem, 'startedAt'>>(downloads: readonly Item[]) =>
  [...downloads].sort((a, b) => Date.parse(b.startedAt) - Date.parse(a.startedAt));

/** The ids of the downloads that have ended between the two lists. */
export function downloadTransitions(before: readonly DownloadItem[], after: readonly DownloadItem[]) {
  const wasActive = new Set(before.filter(isDownloadActive).map(({ id }) => id));
  const ended = (state: DownloadItem['state']) =>
    after.filter((item) => item.state === state && wasActive.has(item.id)).map(({ id }) => id);
  return { completed: ended('completed'), failed: ended('interrupted') };
}
