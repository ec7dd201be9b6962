// A page may ask for a small window above all others, which an embedded page gets without a size: nobody would see it.
// A site that is refused shows the same in its page.
import { replaceMethod } from './natives';
import type { Guard } from './start-guards';

export const refusePictureWindows: Guard = () => {
  const Refusal = DOMException;
  const { DocumentPictureInPicture: owner } = window as unknown as { DocumentPictureInPicture?: { prototype: object } };
  if (!owner) return;
  replaceMethod(owner.prototype, 'requestWindow', async () => {
    throw new Refusal('Document Picture-in-Picture is not available.', 'NotAllowedError');
  });
};
