// Turns the problems of a failed validation into one short line. The refused value itself stays out of it, since
// it may be a secret or somebody's message.
import * as v from 'valibot';

type Issue = v.BaseIssue<unknown>;
type FailedValidation = { readonly issues: readonly Issue[] };

const MAX_PROBLEMS = 3;

const joinProblems = (
  issues: readonly Issue[],
  write: (issue: Issue, path: string | null) => string,
  max = MAX_PROBLEMS,
) =>
  issues
    .slice(0, max)
    .map((issue) => write(issue, issue.path ? issue.path.map((step) => String(step.key)).join('.') : null))
    .join('; ');

/** For logs: where each problem is and of which kind. */
export const issuePaths = ({ issues }: FailedValidation, max = MAX_PROBLEMS): string =>
  joinProblems(issues, (issue, path) => `${path ?? '(akar)'}: ${issue.type}`, max);

/** The same for a refused frame of the hub, which names more of its problems. */
export const describeIssues = (failed: FailedValidation): string => issuePaths(failed, 5);

/** For people: where each problem is and what it says. */
export const describeSchemaIssues = ({ issues }: FailedValidation): string =>
  joinProblems(issues, (issue, path) => {
    const message = issue.message.replace(/ but received .*$/s, '');
    return path === null ? message : `${path}: ${message}`;
  });

export const isValidationFailure = (value: unknown): value is v.ValiError<v.GenericSchema> =>
  value instanceof v.ValiError;
