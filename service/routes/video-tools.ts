/*
 * Leads a video from upload to result: prepare ties an uploaded file to a preparation, reading
 * that preparation later yields the quotes, and submit makes a task that the job routes report on.
 * One price table feeds the capabilities, the quotes and the charge, so they agree. Preparations
 * live only in this process, while jobs are read from the shared records. A restart therefore
 * loses the preparations, and their videos have to be prepared again.
 */
import { copyFileSync, existsSync } from 'node:fs';
import path from 'node:path';
import { bodyOf, type Ctx, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { progressOf, resultAddresses, startTask } from '../generation-tasks.ts';
import { points } from '../points.ts';
import type { GenerationTask, Hundredths, Upload } from '../records.ts';

const root = '/client/video/tools';

/** In hundredths of a point for a whole video. */
const prices: Record<string, Record<string, Hundredths>> = {
  enhance_fast: { '1080p': 600, '2k': 800, '4k': 1200 },
  enhance_standard: { '1080p': 900, '2k': 1200, '4k': 1800 },
  erase_standard: { source: 400 },
  erase_refined: { source: 700 },
  separate_voice: { source: 200 },
};

interface Preparation {
  id: string;
  accountId: number;
  clientRequestId: string;
  upload: Upload;
  createdAt: number;
}

/** Work on videos that the seller brings: read once, then sharpened, freed of subtitles, or parted into its sounds. */
export function videoToolRoutes(app: Routes, context: ServiceContext, samples: string): void {
  // Found by going up from the samples folder, so a caller that passes another folder needs the
  // same layout around it for the separated sounds.
  const clips = path.join(samples, '../../resources/pages/digital-human/voice-previews');
  const { state, mediaAddress } = context;
  const preparations: Preparation[] = [];
  const reply = (c: Ctx, value: unknown) => c.json({ code: 200, data: value });

  app.get(`${root}/capabilities`, (c) =>
    reply(c, {
      tools: Object.entries(prices).map(([tool, byResolution]) => ({ tool, resolutions: Object.keys(byResolution) })),
    }),
  );

  app.post(`${root}/prepare`, async (c) => {
    const body = await bodyOf(c);
    const accountId = c.get('account').id;
    // An upload of another account counts as missing, and one whose content type does not begin
    // with video/ gets the same refusal.
    const upload = state.records.uploads.find((one) => one.id === body.asset_id && one.accountId === accountId);
    if (!upload || !/^video\//.test(upload.contentType)) refuse(422, '视频无法读取，请重新上传');
    const preparation = {
      ...{ id: state.id('prep_'), accountId, upload },
      clientRequestId: text(body.client_request_id),
      createdAt: state.clock.now(),
    };
    preparations.push(preparation);
    return reply(c, viewOfPreparation(preparation));
  });

  app.get(`${root}/preparations/:id`, (c) => {
    const preparation = preparations.find(
      ({ id, accountId }) => id === c.req.param('id') && accountId === c.get('account').id,
    );
    return preparation ? reply(c, viewOfPreparation(preparation)) : refuse(404, '视频需要重新读取');
  });

  // The handlers above can use this constant because they run only once the whole function has
  // finished.
  const viewOfPreparation = ({ id, clientRequestId, upload, createdAt }: Preparation) => {
    // Time alone makes a preparation ready; the file is not opened. If taskMs were 2000, it would
    // be reading for 500 ms and then show its quotes.
    const isReady = state.clock.now() - createdAt >= state.taskMs / 4;
    return {
      preparation_id: id,
      client_request_id: clientRequestId,
      status: isReady ? 'ready' : 'reading',
      created_at: chinaTime(createdAt),
      metadata: metadataOf(upload),
      quotes: isReady ? quotes : [],
    };
  };

  app.post(`${root}/submit`, async (c) => {
    const body = await bodyOf(c);
    const preparation = preparations.find(({ id }) => id === body.preparation_id);
    // An unknown tool and an unknown resolution both end as undefined. For example, erase_standard
    // has only source, so asking it for 1080p is refused below.
    const price = prices[text(body.tool)]?.[text(body.resolution)];
    if (!preparation || preparation.accountId !== c.get('account').id) refuse(404, '视频需要重新读取');
    if (!price || !text(body.client_request_id)) refuse(422, '处理方式不正确');
    const isVoice = body.tool === 'separate_voice';
    // The metadata is put into the stored body because the view of a job reads it from there,
    // without needing the preparation. The model holds the tool, by which the outputs are chosen
    // later.
    const task = startTask(context, c, {
      route: 'video-tool',
      clientRequestId: text(body.client_request_id),
      model: text(body.tool),
      workspace: '视频处理',
      businessMode: 'domestic',
      body: { ...body, metadata: metadataOf(preparation.upload) },
      outputs: isVoice ? [] : [{ width: 1280, height: 720, rows: 1, cols: 1 }],
      film: true,
      points: price,
      wallet: 'video',
    });
    return reply(c, viewOfJob(task));
  });

  const own = (c: Ctx) =>
    state.records.tasks.filter((task) => task.route === 'video-tool' && task.accountId === c.get('account').id);

  app.get(`${root}/jobs/:id`, (c) => {
    const task = own(c).find(({ id }) => id === c.req.param('id'));
    return task ? reply(c, viewOfJob(task)) : refuse(404, '任务不存在');
  });

  /** The newest first. A cursor is the place of the last one that was listed. */
  app.get(`${root}/jobs`, (c) => {
    const jobs = own(c);
    // Places count from 1 at the oldest job. With 45 jobs and no cursor, places 26 to 45 are
    // listed and the cursor is 26. Asking before 26 gives 6 to 25 and cursor 6, and asking before
    // 6 gives the last five and null. Jobs added at the end do not shift these places.
    const end = Number(c.req.query('before') ?? jobs.length + 1) - 1;
    const start = Math.max(0, end - Number(c.req.query('limit') ?? 20));
    const items = jobs.slice(start, end).reverse().map(viewOfJob);
    return reply(c, { items, next_cursor: start > 0 ? start + 1 : null });
  });

  const viewOfJob = (task: GenerationTask) => {
    // Read once, so that the status, the charge and the outputs in one reply belong to the same
    // moment. A failed job shows a charge of 0 and a message, and outputs appear only on
    // completion.
    const progress = progressOf(context, task);
    const { tool, resolution, preparation_id, metadata } = task.body;
    return {
      job_id: task.id,
      client_request_id: task.clientRequestId,
      ...{ preparation_id, tool, resolution, metadata },
      status: states[progress],
      created_at: chinaTime(task.createdAt),
      charged_points: progress === 'failed' ? 0 : points(task.points),
      outputs: progress === 'completed' ? outputsOf(task) : [],
      ...(progress === 'failed' && { message: '视频处理失败，点数已返还' }),
    };
  };

  const outputsOf = (task: GenerationTask) => {
    if (task.model !== 'separate_voice') {
      return resultAddresses(context, task).map((url) => ({ kind: 'video', label: '处理后视频', url }));
    }
    // Both sounds are ready-made clips; nothing is taken out of the seller's video.
    const sounds = [
      { kind: 'voice', label: '人声', clip: 'female-teacher.mp3' },
      { kind: 'background', label: '背景声', clip: 'male-storyteller.mp3' },
    ];
    return sounds.map(({ kind, label, clip }) => {
      const name = `${task.id}-${kind}.mp3`;
      // The copy is made when a completed job is first viewed. Its name comes from the task and
      // the kind, so later views find it and do not copy again.
      if (!existsSync(state.mediaFile(name))) copyFileSync(path.join(clips, clip), state.mediaFile(name));
      return { kind, label, url: `${mediaAddress}/${name}` };
    });
  };
}

/**
 * Turns the progress of a task into the words that clients of these routes know. A new kind of
 * progress needs an entry here, or its status would be undefined.
 */
const states = {
  submitted: 'queued',
  running: 'processing',
  needs_review: 'manual_review',
  completed: 'succeeded',
  failed: 'failed',
} as const;

/**
 * One entry for each tool and resolution, nine in all, worked out once when the module loads.
 */
const quotes = Object.entries(prices).flatMap(([tool, byResolution]) =>
  Object.entries(byResolution).map(([resolution, price]) => ({ tool, resolution, points: points(price) })),
);

/**
 * Only the name and size come from the upload. The length and the frame are the same for every
 * video.
 */
const metadataOf = ({ name, size }: Upload) => ({
  file_name: name,
  duration_seconds: 4,
  width: 1280,
  height: 720,
  size,
});

/** As the service writes its times: those of China, without saying so. */
const chinaTime = (time: number) => new Date(time + 8 * 3_600_000).toISOString().slice(0, 19);
