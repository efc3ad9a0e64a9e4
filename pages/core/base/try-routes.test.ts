/*
 * Plays a list of answers through `tryRoutes`, numbers as failures with that status and texts as
 * successes, and checks the outcome and how many routes were asked.
 */
import { expect, it } from 'vitest';
import { ApiRequestError } from './request-errors.ts';
import { tryRoutes } from './try-routes.ts';

// The last row ends with 405 because the last route's error is passed on even when it means a
// missing route.
it.each([
  [[404, 405, 'found'], 'found', 3],
  [[501, 500, 'found'], 500, 2],
  [[403, 'found'], 403, 1],
  [[404, 405], 405, 2],
])('with answers %j ends with %s after %d calls', async (answers, outcome, calls) => {
  const asked: (string | number)[] = [];
  const result = tryRoutes(answers as [string | number], async (answer) => {
    asked.push(answer);
    if (typeof answer === 'number') throw new ApiRequestError(answer, {}, '');
    return answer;
  }).catch((error: ApiRequestError) => error.status);
  expect(await result).toBe(outcome);
  expect(asked).toHaveLength(calls);
});
