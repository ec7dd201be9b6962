// Joins class names; of two that set the same thing, the later one wins.
import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

// Without these it would take a type size for a text colour and drop one of the two.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['micro', 'caption', 'body-sm', 'body', 'subtitle', 'title', 'headline', 'display'],
      shadow: ['low', 'mid', 'menu', 'dialog', 'focus'],
      spacing: ['menu-item', 'row', 'titlebar', 'topbar', 'card'],
    },
  },
});

export const cn = (...classes: ClassValue[]): string => merge(clsx(classes));
