// One tab of the privacy section.
import type { ComponentType } from 'react';
import type { AppTextKey } from '../../../logic/actions/attempt';
import type { SearchEntry } from '../section-screen';

export type PrivacyTab = {
  readonly label: AppTextKey;
  readonly Panel: ComponentType;
  readonly search: readonly SearchEntry[];
};
