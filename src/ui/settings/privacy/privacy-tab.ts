// One tab of the privacy section.
import type { ComponentType } from 'react';
import type { SearchEntry } from '../section-screen';

export type PrivacyTab = {
  readonly Panel: ComponentType;
  readonly search: readonly SearchEntry[];
};
