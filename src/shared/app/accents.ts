// The colours that the user can choose for buttons and marks.
export const ACCENTS = ['violet', 'blue', 'cyan', 'emerald', 'amber', 'rose'] as const;
export type Accent = (typeof ACCENTS)[number];
