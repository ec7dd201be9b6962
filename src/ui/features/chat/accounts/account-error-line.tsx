// Says why a change to an account failed.

/** Without `announce` somebody else says it to screen readers. */
export const AccountErrorLine = ({ text, announce = true }: { text: string | null; announce?: boolean }) =>
  text && (
    <p role={announce ? 'alert' : undefined} className="text-body-sm text-danger">
      {text}
    </p>
  );
