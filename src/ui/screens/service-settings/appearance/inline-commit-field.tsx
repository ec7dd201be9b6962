// A line of text without a row of its own. It is checked and saved when it is left, and with Enter.
import { useId, useState } from 'react';
import { afterPress } from '../../../kit/controls/after-press';
import { TextInput } from '../../../kit/controls/text-input';

export type InlineCommitFieldProps = {
  value: string;
  label: string;
  placeholder: string;
  /** Answers what is wrong with the text. */
  validate: (text: string) => string | null;
  onCommit: (text: string) => void;
};

export function InlineCommitField({ value, label, placeholder, validate, onCommit }: InlineCommitFieldProps) {
  /** Null while the field follows what is stored. */
  const [typed, setTyped] = useState<string | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const problemId = useId();

  function commit() {
    const text = (typed ?? value).trim();
    const found = validate(text);
    afterPress(() => setProblem(found));
    if (found !== null) return;
    setTyped(null);
    if (text !== value) onCommit(text);
  }

  return (
    <>
      <TextInput
        value={typed ?? value}
        placeholder={placeholder}
        spellCheck={false}
        aria-label={label}
        aria-invalid={problem !== null}
        aria-describedby={problem === null ? undefined : problemId}
        onChange={(event) => {
          setTyped(event.target.value);
          setProblem(null);
        }}
        onBlur={commit}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          event.preventDefault();
          commit();
        }}
        className="font-mono text-caption"
      />
      {problem !== null && (
        <p id={problemId} role="alert" className="mt-1.5 text-caption text-danger">
          {problem}
        </p>
      )}
    </>
  );
}
