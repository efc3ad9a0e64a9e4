/*
 * Plays one turn of the agent: it picks steps by words in the message, carries them out and
 * reports them as events. runTurn speaks through say and hands work to localStep, which files a
 * run and sleeps until the client's outcome is there, or to draw, which orders generation tasks
 * and polls them. Both add new references to the conversation's context. The turn can be ended
 * from elsewhere during a wait, so the code asks isOver again after waiting, and an ended turn is
 * not set back to running or done.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { HTTPException } from 'hono/http-exception';
import type { Ctx, ServiceContext } from '../app.ts';
import { progressOf, resultAddresses, startTask } from '../generation-tasks.ts';
import { imagePrice, orderedPictures } from '../image-orders.ts';
import { decimalPoints } from '../points.ts';
import type { GenerationTask } from '../records.ts';
import {
  type AgentConversationRow,
  type AgentReference,
  type AgentRunRow,
  type AgentTurnRow,
  agentRecords,
  isOver,
} from './agent-records.ts';
import { addEvent, nextChange } from './event-log.ts';

const typingMs = 15;
const lookMs = 50;
const localMinutes = 10;
/** The 3.5 model has a route of its own, where each image costs this. */
const otherPrice = 150;

interface Work {
  context: ServiceContext;
  /** The request that brought the message: its account pays. */
  c: Ctx;
  conversation: AgentConversationRow;
  turn: AgentTurnRow;
  text: string;
  references: AgentReference[];
}

/** "2 张" and "三版" name a number; "第 2 张" is one picture, and "2026 版" none. */
function countIn(text: string): number {
  // A digit count runs from 1 to 99, and the lookbehind rejects a number that follows 第 or another
  // digit. "2 张" gives 2 through Number. For "三版" Number gives NaN, so the place in the list
  // counts: index 2 plus 1 is 3. "两张" is first turned into 二 and gives 2. Without a match the
  // default 一 gives 1, so the result is never 0.
  const [, count = '一'] = /(?<![第\d]\s*)([1-9]\d?|[一二两三四五六七八九十])\s*[张版]/.exec(text) ?? [];
  return Number(count) || '一二三四五六七八九十'.indexOf(count.replace('两', '二')) + 1;
}

/** A simple agent: words in the message choose its steps. */
export async function runTurn(work: Work): Promise<void> {
  const { context, conversation, turn, text, references } = work;
  const { state } = context;
  turn.status = 'running';
  const answer = { id: turn.messageId, role: 'assistant', content: '', created_at: state.clock.iso() };
  conversation.messages.push(answer);
  addEvent(state, turn, 'message.started', { message_id: turn.messageId });

  // Sends the words in pieces of up to four characters, so ten characters go out as 4, 4 and 2.
  // The u flag keeps a surrogate pair whole and the s flag lets line breaks through. The stored
  // answer gains the words only after the last piece; a turn that ends midway leaves them out.
  const say = async (words: string) => {
    for (const piece of words.match(/.{1,4}/gsu) ?? []) {
      if (isOver(turn)) return;
      addEvent(state, turn, 'message.delta', { text: piece });
      await pause(typingMs);
    }
    answer.content += words;
  };

  const video = references.find(({ kind }) => kind === 'video');
  const pictures = references.filter(({ kind }) => kind === 'image');
  // The search and the trim are tested separately from the drawing below, so one message can lead
  // to several steps: with both 找 and 图 in it, it searches first and then draws.
  if (/找|素材库/.test(text)) {
    await say('我先在本机素材里找一找。');
    await localStep(work, 'asset_search', { query: '', kind: /视频/.test(text) ? 'video' : 'image', limit: 3 });
  }
  if (/裁/.test(text)) {
    await say(video ? '我来裁出开头的两秒。' : '请先添加一段要裁剪的视频。');
    const span = { start_seconds: 0, end_seconds: 2 };
    if (video) await localStep(work, 'video_trim', { source: video, asset_id: video.asset_id, ...span });
  }
  // The first picture is taken as the garment and the others as models, so their order matters.
  // The list was made before any step ran, so pictures found by the search above are not in it.
  const [garment, ...models] = pictures;
  const quantity = countIn(text);
  if (/换装|换上/.test(text)) {
    await say(models.length > 0 ? '我先把服装和模特配好对。' : '请选择一件服装和至少一张模特图。');
    if (garment && models.length > 0) {
      const isPrepared = await localStep(work, 'outfit_prepare', {
        garment_ids: [garment.asset_id],
        model_ids: models.map((model) => model.asset_id),
        quantities: [quantity],
        sources: references,
        ...conversation.context.settings,
        requirements: text,
        avoid_duplicate_poses: /姿势/.test(text),
      });
      // Pictures are ordered only after the client has prepared the pairs; a failed or ended step
      // costs nothing here.
      if (isPrepared) await draw(work, 'outfit_generate', quantity);
    }
  } else if (/图|画|拍|背景|做.*[张版]/.test(text)) {
    await say('好的，我按这个方向来做，光线和背景保持一致。');
    await draw(work, 'image_generate', quantity);
  }
  if (isOver(turn)) return;
  await say(lastWords(turn));
  if (isOver(turn)) return;
  turn.status = 'done';
  addEvent(state, turn, 'done', { reason: 'completed' });
}

function lastWords({ events }: AgentTurnRow): string {
  // One failed step decides the closing words, even if other steps of the turn were completed.
  if (events.some(({ event }) => event === 'tool.failed')) return '\n有一步没有完成，看看原因，再告诉我怎么继续。';
  const hasSteps = events.some(({ event }) => event === 'tool.completed');
  return hasSteps ? '\n做好了，可以接着说要改的地方。' : '我在。说说想做什么，或先放入图片和视频。';
}

/** Waits for the client's computer. False: the step failed. */
async function localStep({ context, conversation, turn }: Work, skill: string, args: AgentRunRow['args']) {
  const { state } = context;
  if (isOver(turn)) return false;
  const deadline = new Date(state.clock.now() + localMinutes * 60_000).toISOString();
  const run: AgentRunRow = {
    id: state.id('run_'),
    turnId: turn.id,
    callId: state.id('call_'),
    skill,
    args,
    deadlineAt: deadline,
  };
  // The run is filed before the events that announce it, so whoever reacts to them finds it in the
  // records.
  agentRecords(state).runs.push(run);
  const call = { call_id: run.callId, run_id: run.id, tool: skill };
  addEvent(state, turn, 'tool.started', { ...call, args });
  // Set before the event, because addEvent saves the state and wakes the readers, who then meet
  // the new status.
  turn.status = 'awaiting_local';
  addEvent(state, turn, 'tool.local.required', call);
  // A waiter is woken once and by any change of the turn, so the loop checks again and registers
  // anew. Nothing can slip in between the check and the registration, as no await separates them.
  while (!run.outcome && !isOver(turn)) await nextChange(turn);
  if (isOver(turn) || !run.outcome) return false;
  turn.status = 'running';
  if (run.outcome.status !== 'succeeded') {
    addEvent(state, turn, 'tool.failed', { ...call, error: run.outcome.error });
    return false;
  }
  const result = run.outcome.result as { items?: unknown[]; warnings?: unknown };
  const items = Array.isArray(result.items) ? result.items : [];
  const isOutfit = skill === 'outfit_prepare';
  // Prepared outfits are not references, so they stay out of the context and only their number is
  // shown.
  if (!isOutfit) conversation.context.references.push(...(items as AgentReference[]));
  const shown = isOutfit ? { total: items.length, warnings: result.warnings } : result;
  addEvent(state, turn, 'tool.completed', { ...call, result: shown });
  return true;
}

/** Draws pictures, each as a task that is paid for and stands in the account's history. */
async function draw(work: Work, tool: string, count: number): Promise<void> {
  const { context, conversation, turn } = work;
  const { state } = context;
  if (isOver(turn)) return;
  const call = { call_id: state.id('call_'), tool };
  addEvent(state, turn, 'tool.started', { ...call, args: { count } });
  let tasks: GenerationTask[];
  try {
    tasks = Array.from({ length: count }, (_, index) => order(work, index + 1));
  } catch (error) {
    // A refusal carries its reason as detail in its JSON reply, and that is shown to the user.
    // Other errors get the general words.
    const reply = error instanceof HTTPException ? await error.getResponse().json() : {};
    addEvent(state, turn, 'tool.failed', { ...call, error: String(reply.detail ?? '生成失败，请稍后重试') });
    return;
  }
  const payer = state.account(state.account(turn.accountId).billingId);
  const version = state.records.charges.length;
  addEvent(state, turn, 'credit.charged', { ledger_version: version, balance: decimalPoints(payer.image) });

  const made: AgentReference[] = [];
  let done = 0;
  // Copies the list, because the events are kept and made goes on growing; a shared array would
  // change earlier events. The failed count relies on one picture per task: with 3 ended and 2
  // made it is 1.
  const result = () => {
    const counts = { total: count, completed: made.length, failed: done - made.length };
    return { references: [...made], ...(tool === 'outfit_generate' && counts) };
  };
  while (done < count) {
    await pause(lookMs);
    const ended = tasks.filter((task) => ['completed', 'failed'].includes(progressOf(context, task)));
    for (const task of ended.slice(done)) {
      for (const url of resultAddresses(context, task)) {
        if (!url || progressOf(context, task) === 'failed') continue;
        const name = `生成结果 ${made.length + 1}`;
        const asset = { asset_id: state.id('asset_'), name, url, kind: 'image', role: 'result' } as const;
        made.push({ ...asset, sourceTaskId: task.id });
        conversation.context.references.push({ ...asset, sourceTaskId: task.id });
      }
    }
    if (ended.length === done) continue;
    done = ended.length;
    // What was ordered is drawn and paid for, also when nobody waits for it any more.
    if (isOver(turn)) continue;
    // With 1 of 4 tasks ended this reports 25 percent. The last round is left to the closing event
    // below.
    if (done < count) {
      addEvent(state, turn, 'tool.progress', { ...call, note: '', percent: (done / count) * 100, result: result() });
    }
  }
  if (isOver(turn)) return;
  // A single picture is enough for the step to count as completed.
  if (made.length === 0)
    addEvent(state, turn, 'tool.failed', { ...call, error: '内容安全审核未通过，请调整素材或描述后重试' });
  else addEvent(state, turn, 'tool.completed', { ...call, result: result() });
}

function order({ context, c, conversation, turn, text, references }: Work, number: number): GenerationTask {
  const { model, resolution, ratio } = conversation.context.settings;
  // Each order asks for one picture, so draw places several orders for several pictures. Videos
  // among the references are left out, and the ratio "auto" becomes 1:1.
  const body = {
    output_count: 1,
    size: resolution,
    aspect_ratio: ratio === 'auto' ? '1:1' : ratio,
    prompt: text,
    urls: references.filter(({ kind }) => kind === 'image').map(({ url }) => url),
  };
  // The number keeps the request ids of one turn apart, ending in -1, -2 and so on. Where
  // imagePrice gives 0, otherPrice is charged.
  return startTask(context, c, {
    route: 'legacy',
    clientRequestId: `${turn.clientRequestId}-${number}`,
    model,
    workspace: 'multi_image',
    businessMode: 'domestic',
    body,
    outputs: orderedPictures(body),
    points: imagePrice(model as Parameters<typeof imagePrice>[0], body) || otherPrice,
    wallet: 'image',
  });
}
