import assert from 'node:assert/strict';
import * as v from 'valibot';
import { test } from 'vitest';
import { describeSchemaIssues, issuePaths } from './schema-problems';

const problemsOf = (schema: v.GenericSchema, value: unknown) => ({ issues: v.safeParse(schema, value).issues ?? [] });

test('names the first three problems by their place, without the refused values', () => {
  const schema = v.object({ list: v.array(v.number()) });
  const failure = problemsOf(schema, { list: ['private', 1, 'b', 'c', 'd'] });
  assert.equal(issuePaths(failure), 'list.0: number; list.2: number; list.3: number');
  assert.match(describeSchemaIssues(failure), /^list\.0: [^;]+; list\.2: [^;]+; list\.3: [^;]+$/);
  assert.doesNotMatch(describeSchemaIssues(failure), /private/);
});

test('a problem of the whole value has no path', () => {
  const failure = problemsOf(v.string('harus teks'), 1);
  assert.equal(issuePaths(failure), '(akar): string');
  assert.equal(describeSchemaIssues(failure), 'harus teks');
});
