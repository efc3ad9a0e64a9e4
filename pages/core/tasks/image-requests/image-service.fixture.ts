/*
 * Plays the service's image route in memory, so tests can submit, query and look up requests
 * without a network. Task ids are derived from request ids and a query turns them back, so no
 * table of tasks is kept. Submitted ids go into a shared list that the default look-up reads: a
 * request is found once it was sent.
 */
import capabilities from '../../contracts/generation-v2/capabilities/capabilities.fixture.json';
import { assertGenerationV2Capabilities } from '../../contracts/generation-v2/capabilities/views.ts';
import { buildGenerationV2Body } from '../../contracts/generation-v2/request/canonical-body.ts';
import { assertGenerationV2Task, generationV2QueryPath } from '../../contracts/generation-v2/task-reply.ts';
import type { CoordinatorOptions } from './request-steps.ts';

type Status = 'running' | 'needs_review' | 'completed' | 'failed';

const taskIdOf = (requestId: string) => `v2_${requestId}`;
/**
 * Running and needs_review share code 1, so only the outer status tells them apart.
 */
const codes = { running: 1, needs_review: 1, completed: 2, failed: 3 };

/** The reply about a task of one picture. */
export function taskReply(requestId: string, status: Status, more: object = {}) {
  const isDone = status === 'completed';
  // The closing spread replaces whole fields: a data object given in it drops the status and
  // addresses built here.
  return {
    success: true,
    model_id: 'image_gpt_2_5',
    client_request_id: requestId,
    task_id: taskIdOf(requestId),
    query_path: generationV2QueryPath(taskIdOf(requestId)),
    status,
    terminal: isDone || status === 'failed',
    ...(isDone && { output_count: 1, charged_points: 1.5 }),
    data: { status: codes[status], ...(isDone && { result_urls: [`https://media.example/${requestId}.png`] }) },
    ...more,
  };
}

/** The answer to a look-up. */
export function lookupAnswer(requestId: string, state: string, more: object = {}) {
  // A state such as rejected counts as found, yet the task id and path come with accepted alone.
  const isFound = state !== 'not_found';
  return {
    lookup_contract_version: 1,
    client_request_id: requestId,
    can_resubmit: false,
    found: isFound,
    recovery_state: state,
    ...(isFound && { model_id: 'image_gpt_2_5', generation_route: 'v2' }),
    ...(state === 'accepted' && {
      task_id: taskIdOf(requestId),
      query_path: generationV2QueryPath(taskIdOf(requestId)),
    }),
    ...more,
  };
}

type Answer = (requestId: string) => unknown;

/** The service's image route for tests: it notes what reaches it, and each of its answers can be replaced. */
export function imageService() {
  const sent: string[] = [];
  // The api reads these at each call, so a test may replace one after it has taken the api.
  const answers = {
    submit: ((id) => taskReply(id, 'running')) as Answer,
    query: ((id) => taskReply(id, 'completed')) as Answer,
    lookup: ((id) => lookupAnswer(id, sent.includes(id) ? 'accepted' : 'not_found')) as Answer,
  };
  const api: CoordinatorOptions['api'] = {
    getGenerationV2Capabilities: async () => assertGenerationV2Capabilities(capabilities),
    submitGenerationV2: async (form, onBody) => {
      const body = buildGenerationV2Body(form, 'submit');
      // The body is handed over as a copy before its id is noted, so a callback that throws leaves
      // the request unsent.
      onBody?.(JSON.parse(JSON.stringify(body)));
      const id = String(body.client_request_id);
      sent.push(id);
      return assertGenerationV2Task(await answers.submit(id), undefined, body.model, id);
    },
    queryTask: async (taskId) => answers.query(taskId.slice('v2_'.length)),
    lookupGenerationV2Request: async (id) => answers.lookup(id),
  };
  return { api, sent, answers };
}
