// Pieces that the schemas of records between programs are built from.
import * as v from 'valibot';
import { describeSchemaIssues } from './schema-problems';
import { utf8Bytes } from './utf8-length';

export const wholeNumber = (min: number, max: number) =>
  v.pipe(v.number(), v.safeInteger(), v.minValue(min), v.maxValue(max));
export const numberWithin = (min: number, max: number) => v.pipe(v.number(), v.minValue(min), v.maxValue(max));
export const listOf = <Item extends v.GenericSchema>(item: Item, min: number, max: number) =>
  v.pipe(v.array(item), v.minLength(min), v.maxLength(max));
export const matching = (pattern: RegExp) => v.pipe(v.string(), v.regex(pattern));

/** Drops the entries that are damaged. */
export const tolerantList = <Schema extends v.GenericSchema>(entry: Schema, max: number) =>
  v.pipe(
    v.array(v.unknown()),
    v.maxLength(max),
    v.transform((entries) =>
      entries.flatMap((raw): Array<v.InferOutput<Schema>> => {
        const checked = v.safeParse(entry, raw);
        return checked.success ? [checked.output] : [];
      }),
    ),
  );

type Report = (path: readonly (string | number)[], message: string) => void;

/** A rule that compares fields with each other. It reports each problem at the place where it belongs. */
export const crossRule = <T>(check: (value: T, report: Report) => void) =>
  v.rawCheck<T>(({ dataset, addIssue }) => {
    if (!dataset.typed) return;
    check(dataset.value, (path, message) => {
      const steps = path.map((key) => ({ type: 'unknown', origin: 'value', input: dataset.value, key, value: null }));
      const [first, ...rest] = steps as v.IssuePathItem[];
      addIssue({ message, path: first && [first, ...rest] });
    });
  });

export const hasRepeats = (values: readonly unknown[]) => new Set(values).size < values.length;

export const jsonBytes = (value: unknown) => utf8Bytes(JSON.stringify(value));

/** What keeps a frame from being sent, one text for each problem; none when it may go. */
export function frameProblems(schema: v.GenericSchema, frame: unknown, maxBytes: number): string[] {
  const checked = v.safeParse(schema, frame);
  if (checked.success) return jsonBytes(frame) > maxBytes ? [`frame > ${maxBytes / 1_024} KiB`] : [];
  return checked.issues.map((issue) => {
    const problem = describeSchemaIssues({ issues: [issue] });
    return issue.path ? problem : `(frame): ${problem}`;
  });
}
