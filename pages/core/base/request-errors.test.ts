/*
 * Checks for each kind of failure on which roads `isRefused` lets a paid request be ordered again.
 * A wrong 1 could have a customer charged twice, a wrong 0 keeps a refused request waiting for a
 * look-up.
 */
import { expect, test } from 'vitest';
import { ApiRequestError, isRefused, transportError } from './request-errors.ts';

/**
 * The order fixes the digits in the table: 1110010 for 415 means refused on the first three roads
 * and on `videoTool`.
 */
const roads = ['olderImage', 'canvasRun', 'pose', 'ownPose', 'agentMessage', 'videoTool', 'presenter'] as const;

/**
 * The message stays empty because `isRefused` goes by status, payload and `neverLeft`.
 */
const answer = (status: number, payload: unknown = {}) => new ApiRequestError(status, payload, '');

/** One mark for each road: refused, or open. */
test.each([
  ['no connection', transportError('network_error', { neverLeft: true }), '1111111'],
  ['a connection that broke', transportError('network_error'), '0000000'],
  ['no answer in time', transportError('request_timeout'), '0000000'],
  ['200 that says no', answer(200, { code: 402 }), '1100011'],
  ['200 that can’t be read', answer(200, { code: 'invalid_json' }), '0000000'],
  ['302', answer(302), '0000000'],
  ['400', answer(400), '1111111'],
  ['401', answer(401), '1111111'],
  ['402', answer(402), '1111111'],
  ['402 that names the task', answer(402, { data: { task_id: 't1' } }), '0000000'],
  ['403', answer(403), '1111111'],
  ['404', answer(404), '1111111'],
  ['405', answer(405), '1110000'],
  ['408', answer(408), '0000000'],
  ['409', answer(409), '1100000'],
  ['413', answer(413), '1111110'],
  ['415', answer(415), '1110010'],
  ['422', answer(422), '1111111'],
  ['425', answer(425), '1110000'],
  ['429', answer(429), '1110110'],
  ['500', answer(500), '0000000'],
  ['a fault of our own', new Error(), '0000000'],
])('after %s the same may be ordered again on the roads %3$s', (_, error, refused) => {
  expect(roads.map((road) => Number(isRefused(error, road))).join('')).toBe(refused);
});
