/*
 * Checks, for one model of each family, that the settings chosen in the form end up in the request
 * that is sent. Models are read from made-up capabilities, the last choices of the model fill a
 * draft, and `filmRequest` and `submitFilm` carry it to a client that records requests. The
 * recorded body is then compared with `settingsOf` for the same model and draft.
 */
import { expect, test } from 'vitest';
import { recordedClient } from '../../core/api/client/recorded-client.fixture.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import document from '../../core/contracts/generation-v2/capabilities/capabilities.fixture.json';
import { assertMinimaxH3V2Capabilities } from '../../core/contracts/generation-v2/capabilities/views.ts';
import { readVideoModels } from '../models/read-models.ts';
import { filmRequest, submitFilm } from './film-request.ts';
import { emptyDraft, settingsOf } from './video-draft.ts';

const field_schema = {
  duration: { type: 'integer', minimum: 4, maximum: 12 },
  aspect_ratio: { enum: ['9:16', '16:9'] },
  resolution: { enum: ['720p'] },
};
/**
 * Shared by both listed models; the h3 model comes from the capabilities document instead.
 */
const open = { enabled: true, available: true, points_per_second: 1, field_schema };

/** Whoever adds a setting is led by the compiler as far as the requests, and these leave out what they don't know. */
test.each(['tier', 'omni', 'h3'])('every setting of the form reaches the service: %s', async (family) => {
  const { models } = await readVideoModels({
    fetchVideoCapabilities: async () => ({
      models: [
        { ...open, model_id: 'video_swift_720p', tier: 'fast', resolution: '720p' },
        { ...open, model_id: 'video_google_omni' },
      ],
    }),
    getGenerationV2Capabilities: async () => assertMinimaxH3V2Capabilities(document),
  });
  const model = models.find((one) => one.family === family);
  if (!model) throw new Error('no model');
  const { durations, ratios, resolutions } = model;
  // An empty list gives `undefined` from `at(-1)`, which the defaults turn into 0 or ''.
  const [duration = 0, ratio = '', resolution = ''] = [durations.at(-1), ratios.at(-1), resolutions.at(-1)];
  const draft = { ...emptyDraft, prompt: '杯子落下', duration, ratio, resolution };
  const body = filmRequest({ model, draft, materials: [], clientRequestId: 'film-1', businessMode: 'domestic' });

  beginAccountScope({ actor_user_id: 7 });
  const { client, requests } = recordedClient([200, { task_id: 't', status: 'queued' }]);
  // The h3 route takes an order with its quote, which `withQuote` would otherwise fetch.
  const order = { ...body, ...(family === 'h3' && { quote_fingerprint: 'a'.repeat(64) }) };
  // The reply is of no interest.
  await submitFilm(client, model, order, { onBody: () => {}, actorUserId: 7 }).catch(() => undefined);
  const sent = Object.values(recordOrEmpty(requests[0]?.body));
  // Values are compared without their keys, because the body renames some: `ratio` travels as
  // `aspect_ratio`. Further values and their order don't matter. As errors of the submission are
  // swallowed above, this is also where an order that was not sent shows up.
  expect(sent).toEqual(expect.arrayContaining(Object.values(settingsOf(model, draft))));
});
