/*
 * Serves the presenter workspace: it offers options and estimates, writes scripts from templates,
 * and takes orders for audios and videos. The paid handlers go through one ordering function,
 * which checks the request id and starts a task with its price. Clients then poll the lists or a
 * single task, and a shared view turns the stored task and its progress into the reply. Files for
 * a finished task are made the first time such a view is built, under a name derived from the task
 * id, and reused afterwards.
 */
import { copyFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { bodyOf, type Ctx, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { progressOf, resultAddresses, startTask } from '../generation-tasks.ts';
import { points } from '../points.ts';
import type { GenerationTask, Hundredths } from '../records.ts';
import { fileReply } from './media.ts';

const scriptPrice = 20;
/**
 * Whitespace is free and a started block of 200 characters is billed whole: 200 characters cost 50
 * hundredths, 201 cost 100.
 */
const audioPrice = (script: string): Hundredths => Math.ceil(script.replace(/\s/g, '').length / 200) * 50;
const videoPricePerSecond = 40;
/**
 * Five characters make one second, spaces and line breaks included, with at least one second
 * billed. A script of 301 characters gives 61 seconds.
 */
const secondsOf = (script: string) => Math.max(1, Math.ceil(script.length / 5));

const emotions = [
  { emotion_id: 'neutral', name: '自然' },
  { emotion_id: 'happy', name: '开心' },
  { emotion_id: 'calm', name: '沉稳', voice_ids: ['male-uncle', 'gentle-male', 'female-radio'] },
];
/** Known to the service, but without a clip to try them. */
const newVoices = [
  { voice_id: 'male-vlogger', name: '旅行博主', gender: 'male', style: '自然', language: 'zh-CN', sort_order: 45 },
  { voice_id: 'female-host', name: '晚会主持', gender: 'female', style: '大气', language: 'zh-CN', sort_order: 85 },
].map((voice) => ({ ...voice, language_name: '中文 (普通话)' }));

/**
 * Turns the progress of a task into the words this workspace uses on the wire. A progress without
 * an entry here would leave the status out of the reply.
 */
const states = {
  submitted: 'queued',
  running: 'running',
  needs_review: 'processing',
  completed: 'succeeded',
  failed: 'failed',
};

/**
 * Videos with a presenter: texts, audios and films. A film is always the same sample, and an audio the clip of its voice.
 * Audios lie behind the sign-in, films on the media host, which refuses it.
 */
export function digitalHumanRoutes(app: Routes, context: ServiceContext, samples: string): void {
  const { state, mediaAddress } = context;
  const clips = path.join(samples, '../../resources/pages/digital-human/voice-previews');
  const root = '/client/digital-human';

  app.get(`${root}/options`, (c) => {
    const { voices } = JSON.parse(readFileSync(path.join(clips, 'manifest.json'), 'utf8'));
    return c.json({
      enabled: true,
      script_enabled: true,
      avatar_check_enabled: true,
      estimate_enabled: true,
      video_generation_enabled: true,
      voice_list: [...voices, ...newVoices],
      emotion_list: emotions,
      subtitle_styles: [
        { id: 'clean_white', name: '简洁白字' },
        { id: 'black_bar', name: '黑底白字' },
        { id: 'ecommerce', name: '电商口播' },
        { id: 'karaoke', name: '逐字高亮', enabled: false },
      ],
      aspect_ratios: ['9:16', '1:1', '16:9'],
      script_limits: { min_chars: 50, max_chars: 800, recommended_chars: 300 },
      billing_rules: {
        script_generate_points: points(scriptPrice),
        tts_chars_per_unit: 200,
        tts_points_per_unit: 0.5,
        video_points_per_second: points(videoPricePerSecond),
      },
    });
  });

  // Checks the id before a task starts: "dh-", lowercase letters, a dash, 13 digits, a dash, then
  // eight lowercase letters or digits. Of the routes, the presenter video alone has an output, a
  // single 720 by 1280 film; scripts and audios pass an empty list, as their results are built by
  // the code here. The price is in hundredths and names the video wallet for all of them.
  const order = (c: Ctx, route: GenerationTask['route'], body: Record<string, unknown>, price: Hundredths) => {
    const clientRequestId = text(body.client_request_id);
    if (!/^dh-[a-z]+-\d{13}-[a-z\d]{8}$/.test(clientRequestId)) refuse(422, '请求编号不正确');
    const kind = { model: route, workspace: 'digital_human', businessMode: 'domestic' };
    return startTask(context, c, {
      ...kind,
      route,
      clientRequestId,
      body,
      ...(route === 'presenter-video'
        ? { outputs: [{ width: 720, height: 1280, rows: 1, cols: 1 }], film: true }
        : { outputs: [] }),
      points: price,
      wallet: 'video',
    });
  };

  app.post(`${root}/scripts/generate`, async (c) => {
    const body = await bodyOf(c);
    // The underscore keeps the imported points function visible, which the reply below needs.
    const points_ = Array.isArray(body.selling_points) ? body.selling_points.join('，') : '';
    const name = text(body.product_name) || '这款好物';
    order(c, 'presenter-script', body, scriptPrice);
    // Twelve in a row differ: audios of the same text are paid for once.
    const { length: count } = state.records.tasks.filter(({ route }) => route === 'presenter-script');
    // Three openings and four places share no factor, so a pair comes back after twelve counts: 3
    // gives opening 0 with place 3, 4 gives opening 1 with place 0, and 12 is 0 and 0 again.
    const openings = ['出门也想喝一口新鲜的？', '用过的人都回来找我要链接。', '先别划走，三秒钟告诉你为什么值得。'];
    const places = ['办公室和露营', '宿舍和自驾', '健身房和出差', '早餐和下午茶'];
    const script = `${openings[count % openings.length]}今天给大家看${name}，${points_ || '好用又好看'}。放在包里不占地方，清洗只要倒水摇一摇，${places[count % places.length]}都合适。现在下单还有小礼物，喜欢的朋友点下方链接带走。`;
    return c.json({ script, charged_points: points(scriptPrice) });
  });

  app.post(`${root}/scripts/rewrite`, async (c) => {
    const body = await bodyOf(c);
    const script = text(body.current_script);
    if (!script || !text(body.rewrite_instruction)) refuse(422, '缺少文案或改写要求');
    order(c, 'presenter-script', body, scriptPrice);
    return c.json({ script: `等一下，先听我说一句！${script}`, charged_points: points(scriptPrice) });
  });

  app.post(`${root}/avatar/check`, async (c) => {
    const address = text((await bodyOf(c)).image_url);
    // The address has to equal that of a recorded upload character for character. Without a match
    // upload is undefined, and the comparison with true makes the check fail instead of throwing.
    const upload = state.records.uploads.find((one) => address === `${mediaAddress}/${one.path}`);
    const passed = upload?.contentType.startsWith('image/') === true;
    return c.json({ passed, message: passed ? '图片清晰，可以使用。' : '图片无法读取，请重新上传。' });
  });

  app.post(`${root}/estimate`, async (c) => {
    const script = text((await bodyOf(c)).script);
    if (!script) refuse(422, '缺少文案');
    // Uses the same price functions as the two orders, which are placed separately. For 300
    // characters without spaces the audio costs 100 and the video 60 × 40 = 2400, together 2500
    // hundredths.
    const [audio, video] = [audioPrice(script), secondsOf(script) * videoPricePerSecond];
    return c.json({
      estimated_points: points(audio + video),
      video_points: points(video),
      audio_points: points(audio),
      billable_seconds: secondsOf(script),
    });
  });

  app.post(`${root}/tts/tasks`, async (c) => {
    const body = await bodyOf(c);
    const script = text(body.script_text);
    if (!script || !text(body.voice_id)) refuse(422, '缺少文案或音色');
    return c.json(viewOf(order(c, 'presenter-audio', body, audioPrice(script))));
  });

  app.post(`${root}/tasks`, async (c) => {
    const body = await bodyOf(c);
    const script = text(body.script_text);
    if (!script || !text(body.avatar_image_url)) refuse(422, '缺少文案或人物图片');
    if (body.authorization_confirmed !== true) refuse(422, '请先确认人物图片的授权');
    return c.json(viewOf(order(c, 'presenter-video', body, secondsOf(script) * videoPricePerSecond)));
  });

  for (const [list, route] of [
    [`${root}/tts/tasks`, 'presenter-audio'],
    [`${root}/tasks`, 'presenter-video'],
  ] as const) {
    // Filters by route as well as account, so the id of an audio asked for under the video list
    // ends in 404.
    const own = (c: Ctx) =>
      state.records.tasks.filter((task) => task.route === route && task.accountId === c.get('account').id);
    app.get(list, (c) => {
      const offset = Number(c.req.query('offset')) || 0;
      const limit = Number(c.req.query('limit')) || 20;
      return c.json({
        items: own(c)
          .toReversed()
          .slice(offset, offset + limit)
          .map(viewOf),
      });
    });
    app.get(`${list}/:id`, (c) => {
      const task = own(c).find(({ id }) => id === c.req.param('id'));
      return task ? c.json(viewOf(task)) : refuse(404, '任务不存在');
    });
  }

  app.get(`${root}/files/:name`, (c) => {
    const file = state.mediaFile(path.basename(c.req.param('name')));
    return existsSync(file) ? fileReply(file, c.req.header('range')) : refuse(404, '文件不存在');
  });

  // The request's fields are spread before status and the fields after it, so the body cannot
  // override those. A failed task reports a charge of 0, and a result appears once the task is
  // completed; the outcome no-results then gives an empty object.
  const viewOf = (task: GenerationTask) => {
    const progress = progressOf(context, task);
    const done = progress === 'completed';
    return {
      task_id: task.id,
      task_type: task.route === 'presenter-audio' ? 'tts' : 'video',
      ...task.body,
      status: states[progress],
      progress: { submitted: 5, running: 60, needs_review: 90, completed: 100, failed: 100 }[progress],
      current_step: progress === 'submitted' ? '排队等待生成' : '正在合成',
      created_at: new Date(task.createdAt).toISOString(),
      estimated_points: points(task.points),
      charged_points: progress === 'failed' ? 0 : points(task.points),
      ...(progress === 'failed' && { failure_reason: '内容安全审核未通过，点数已返还。' }),
      ...(done && { result: task.outcome === 'no-results' ? {} : resultOf(task) }),
    };
  };

  const resultOf = (task: GenerationTask) => {
    const { id, route, body } = task;
    const keep = (ending: string, write: (file: string) => void) => {
      const file = state.mediaFile(id + ending);
      if (!existsSync(file)) write(file);
      return id + ending;
    };
    if (route === 'presenter-audio') {
      // A voice without a clip of its own gets the presenter-male clip, so the copy below has a
      // source.
      const clip = path.join(clips, `${path.basename(text(body.voice_id))}.mp3`);
      const spoken = existsSync(clip) ? clip : path.join(clips, 'presenter-male.mp3');
      return { audio_url: `${root}/files/${keep('.mp3', (file) => copyFileSync(spoken, file))}` };
    }
    // One subtitle cue carries the whole script for the first five seconds, whatever its length.
    const words = `1\n00:00:00,000 --> 00:00:05,000\n${text(body.script_text)}\n`;
    return {
      video_url: resultAddresses(context, task)[0],
      subtitle_url: `${mediaAddress}/${keep('.srt', (file) => writeFileSync(file, words))}`,
      cover_url: body.avatar_image_url,
    };
  };
}
