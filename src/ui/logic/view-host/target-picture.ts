// The picture of the page that a switch leads to, taken while the core still holds that page back. Only one is taken at
// a time, and it is null while the page has painted nothing.

export type TargetPicture = ReturnType<typeof createTargetPicture>;

export function createTargetPicture(ask: () => Promise<string | null>) {
  let taken: string | null = null;
  let coming: Promise<string | null> | null = null;

  /** Or the one that is on its way already. */
  function take(): Promise<string | null> {
    coming ??= ask().then((picture) => {
      coming = null;
      taken = picture ?? taken;
      return picture;
    });
    return coming;
  }

  /** The one that is on its way, else the last one. */
  const latest = () => coming ?? Promise.resolve(taken);

  return Object.freeze({
    take,
    latest,
    /** The latest; one that was asked for too early is taken again. */
    async certain() {
      return (await latest()) ?? take();
    },
  });
}
