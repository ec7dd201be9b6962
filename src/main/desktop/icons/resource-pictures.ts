// Reads the pictures that come with the application. Where they lie depends on how it was installed.
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { App, Image, Images } from '../../../host/api';

const VARIANTS = [
  { ending: '.png', scale: 1 },
  { ending: '@1.25x.png', scale: 1.25 },
  { ending: '@1.5x.png', scale: 1.5 },
  { ending: '@2x.png', scale: 2 },
  { ending: '@3x.png', scale: 3 },
];

export type ResourcePicturesDeps = {
  app: Pick<App, 'appFolder' | 'resourcesFolder'>;
  images: Images;
};

export function createResourcePictures({ app, images }: ResourcePicturesDeps) {
  const { appFolder, resourcesFolder } = app;
  const folders = [
    ...(resourcesFolder === null ? [] : [resourcesFolder, join(resourcesFolder, 'resources')]),
    join(appFolder, 'resources'),
  ];

  /** What the first folder has that can answer; a file that cannot be read counts as missing. */
  async function findFirst<T>(file: string, read: (path: string) => Promise<T | null>): Promise<T | null> {
    for (const folder of folders) {
      const path = join(folder, file);
      const found = existsSync(path) ? await read(path).catch(() => null) : null;
      if (found !== null) return found;
    }
    return null;
  }

  async function readScales(plainPath: string): Promise<Image | null> {
    const stem = plainPath.slice(0, -'.png'.length);
    const files = VARIANTS.filter(({ ending }) => existsSync(stem + ending));
    const bitmaps = await Promise.all(
      files.map(async ({ ending, scale }) => {
        const image = images.fromPng(await readFile(stem + ending));
        return { ...image.size(), scale, pixels: image.pixels(), alpha: 'straight' as const };
      }),
    );
    const drawn = bitmaps.filter(({ width }) => width > 0);
    return drawn.length > 0 ? images.fromPixels(drawn) : null;
  }

  return Object.freeze({
    /** With its variants for sharper screens. */
    picture: (name: string) => findFirst(`${name}.png`, readScales),
    text: (name: string) => findFirst(name, (path) => readFile(path, 'utf8')),
  });
}
