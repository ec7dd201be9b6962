/**
 * For the bands of controls around the page of a service, into which the Tab key leads out of it. A screen reader that
 * takes this window for one page among others says nothing of the first control there, unless it is an application's.
 */
export const CONTROL_BAND = { role: 'application', className: 'contents' } as const;
