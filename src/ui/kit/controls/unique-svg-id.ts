// Names for the gradients and masks of one drawn image: two images on a page must not share them.
import { useId } from 'react';

export const useUniqueSvgId = (): string => `hv${useId().replace(/[^\w-]/g, '')}`;
