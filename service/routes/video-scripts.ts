/*
 * Answers a wish for a film with finished scripts in the same reply. After its checks it starts a
 * task that carries the price, then fills fixed drafts with the first phrase of the wish and
 * spreads their shots over the wanted length. The task has no outputs because the text is made
 * here; the reply takes only its id, which also begins the id of each script.
 */
import { bodyOf, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { startTask } from '../generation-tasks.ts';
import { points } from '../points.ts';

/** Hundredths of a point for the scripts of one wish. */
const price = 20;

/** Writes two scripts for a short film, each with the settings that it was written for. */
export function videoScriptRoutes(app: Routes, context: ServiceContext): void {
  app.post('/client/video-script/generate', async (c) => {
    const body = await bodyOf(c);
    const wish = text(body.prompt);
    const seconds = Number(body.duration_seconds);
    if (!text(body.client_request_id)) refuse(422, '缺少请求编号');
    if (!wish) refuse(422, '请填写想拍的内容');
    // With four shots in a draft, the lower bound of 4 leaves each shot a full second. The test
    // for an integer also refuses NaN.
    if (!(Number.isInteger(seconds) && seconds >= 4 && seconds <= 60)) refuse(422, '时长不正确');
    // Starting comes after all the checks, so a refused request leaves no task behind.
    const task = startTask(context, c, {
      route: 'video-script',
      clientRequestId: text(body.client_request_id),
      model: 'video_script',
      workspace: '视频脚本',
      businessMode: text(body.business_mode) || 'domestic',
      body,
      outputs: [],
      points: price,
      wallet: 'video',
    });
    const parameters = {
      duration: seconds,
      aspect_ratio: body.aspect_ratio,
      resolution: body.resolution,
      generate_audio: body.generate_audio,
    };
    // Keeps what stands before the first comma, full stop or line break, Chinese or Latin. A wish
    // that begins with such a mark has an empty first part and falls back to the general word.
    const subject = wish.split(/[，。,.\n]/)[0] || '商品';
    const scripts = drafts.map(({ title, shots }, index) => {
      // Each start is the rounded share of the length: 10 seconds over four shots give 0, 3, 5 and
      // 8.
      const times = shots.map((_, place) => Math.round((seconds * place) / shots.length));
      // A shot ends where the next begins, so rounding leaves no gaps, and the last one ends at
      // the full length.
      const timed = shots.map(([picture, voice], place) => ({
        start_seconds: times[place],
        end_seconds: times[place + 1] ?? seconds,
        picture: picture.replace('{}', subject),
        voice_over: voice,
      }));
      const lines = timed.map(
        (shot) => `${shot.start_seconds}-${shot.end_seconds}秒：${shot.picture}旁白：${shot.voice_over}`,
      );
      return { script_id: `${task.id}-${index + 1}`, title, script_text: lines.join('\n'), shots: timed, parameters };
    });
    return c.json({ success: true, task_id: task.id, charged_points: points(price), data: { scripts } });
  });
}

/**
 * The mark {} stands where the subject goes. Only the first one in a picture is replaced, so a
 * shot should hold no more than one.
 */
const drafts: { title: string; shots: [picture: string, voice: string][] }[] = [
  {
    title: '一件好物，走完通勤路',
    shots: [
      ['清晨的厨房，{}放在窗边，热气慢慢升起。', '早上七点，从它开始。'],
      ['放进帆布包侧袋，人走进地铁，背景虚化。', '挤过三站地铁。'],
      ['办公桌前打开它，特写手上的细节和质感。', '九点半，还是刚刚好。'],
      ['立在窗边，阳光扫过，画面右侧留出标题。', '一件好物，管一天。'],
    ],
  },
  {
    title: '它到底有多能装',
    shots: [
      ['纯色背景，{}从上方落下，稳稳立住。', '别看它小。'],
      ['两罐汽水依次倒进去，液面停在边缘下方。', '两罐汽水，刚刚好。'],
      ['倒置摇晃，镜头贴近边缘，一滴不漏。', '倒过来晃，也不漏。'],
      ['单手提起走出画面，留下干净的台面。', '出门，只带它就够了。'],
    ],
  },
];
