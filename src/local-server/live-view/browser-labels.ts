// The names by which a computer tells its person who is watching. Only fixed words: the header is the viewer's to write.
type Labels = Array<[mark: string, label: string]>;

// In this order, because each also names those after it.
const BROWSERS: Labels = [
  ['Edg', 'Edge'],
  ['OPR/', 'Opera'],
  ['Firefox/', 'Firefox'],
  ['Chrome/', 'Chrome'],
  ['Safari/', 'Safari'],
];
const SYSTEMS: Labels = [
  ['Windows', 'Windows'],
  ['Android', 'Android'],
  ['like Mac OS X', 'iOS'],
  ['Mac OS X', 'macOS'],
  ['Linux', 'Linux'],
];

export function readBrowserLabels(userAgent: string) {
  const find = (labels: Labels) => labels.find(([mark]) => userAgent.includes(mark))?.[1] ?? null;
  return { browser: find(BROWSERS), os: find(SYSTEMS) };
}
