// A field for a username, behind its "@".
import type { ComponentProps } from 'react';
import { TextInput } from '../../../kit/controls/text-input';

/**
 * Lays an "@" over a padded text field; clicks pass through the sign. Props come last, so a
 * caller's className replaces the padding.
 */
export const UsernameInput = (props: ComponentProps<'input'>) => (
  <span className="relative min-w-0 flex-1">
    <span
      aria-hidden
      className="pointer-events-none absolute inset-y-0 left-3 flex items-center text-body-sm text-muted"
    >
      @
    </span>
    <TextInput autoComplete="off" className="pl-7" {...props} />
  </span>
);
