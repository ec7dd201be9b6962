// A picture of a page lies exactly where the page was.
export const PICTURE_CLASS = 'pointer-events-none absolute inset-0 size-full select-none object-fill';
