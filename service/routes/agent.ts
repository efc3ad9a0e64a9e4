import { allImageModelOptions } from '../../pages/core/contracts/image-models/catalogue.ts';
import {
  type AgentContext,
  type AgentConversationRow,
  type AgentReference,
  type AgentTurnRow,
  agentRecords,
  isOver,
} from '../agent/agent-records.ts';
import { addEvent, eventStream, tell } from '../agent/event-log.ts';
import { runTurn } from '../agent/run-turn.ts';
import { bodyOf, type Ctx, type Routes, refuse, type ServiceContext, text } from '../app.ts';

const models = allImageModelOptions.map(({ value }) => value);
const mostReferences = 100;

/** Conversations with the agent, their turns as event streams, and the steps that the client's computer does. */
export function agentRoutes(app: Routes, context: ServiceContext): void {
  const { state } = context;
  const { conversations, turns, runs } = agentRecords(state);
  /** The last turn of each conversation: they take place one after another. */
  const lastTurns = new Map<string, Promise<void>>();

  const own = <Row extends { id: string; accountId: number }>(c: Ctx, rows: Row[]): Row =>
    rows.find((row) => row.id === c.req.param('id') && row.accountId === c.get('account').id) ??
    refuse(404, '对话不存在');
  const ownRun = (c: Ctx) => {
    const run = runs.find(({ id }) => id === c.req.param('id'));
    const turn = turns.find(({ id }) => id === run?.turnId);
    return run && turn?.accountId === c.get('account').id ? { run, turn } : refuse(404, '任务不存在');
  };

  app.get('/client/agent/skills', (c) => c.json({ ready: true, models }));

  app.get('/client/agent/conversations', (c) => {
    const mine = conversations.filter(({ accountId }) => accountId === c.get('account').id).reverse();
    return c.json({ items: mine.slice(0, Number(c.req.query('limit') ?? 50)).map(conversationReply) });
  });

  app.post('/client/agent/conversations', async (c) => {
    const body = await bodyOf(c);
    const conversation: AgentConversationRow = {
      id: state.id('conv_'),
      accountId: c.get('account').id,
      title: text(body.title) || '新的创作',
      createdAt: state.clock.iso(),
      updatedAt: state.clock.iso(),
      context: { settings: { model: '', resolution: '1K', ratio: '1:1' }, references: [], ...(body.context as object) },
      messages: [],
    };
    conversations.push(conversation);
    state.save();
    return c.json(conversationReply(conversation));
  });

  app.get('/client/agent/conversations/:id', (c) => c.json(conversationReply(own(c, conversations))));

  app.patch('/client/agent/conversations/:id', async (c) => {
    const conversation = own(c, conversations);
    const { context: changes } = await bodyOf(c);
    takeContext(conversation, changes as Partial<AgentContext>);
    return c.json(conversationReply(conversation));
  });

  /** New references join those that are there. */
  function takeContext(
    conversation: AgentConversationRow,
    { references = [], ...changes }: Partial<AgentContext>,
  ): void {
    const known = conversation.context.references;
    const added = references.filter(({ asset_id: id }) => !known.some((reference) => reference.asset_id === id));
    conversation.context = { ...conversation.context, ...changes, references: [...known, ...added] };
    conversation.updatedAt = state.clock.iso();
    state.save();
  }

  app.post('/client/agent/conversations/:id/messages', async (c) => {
    const conversation = own(c, conversations);
    const body = await bodyOf(c);
    const clientRequestId = text(body.client_request_id);
    const references = (body.references ?? []) as AgentReference[];
    if (!clientRequestId || !text(body.text) || references.length > mostReferences) refuse(422, '消息内容不正确');
    const known = turns.find((turn) => turn.clientRequestId === clientRequestId);
    if (known) return eventStream(c, known, 0);

    const names = references.map((reference) => `${reference.name}（${reference.asset_id}）`).join('、');
    const content = text(body.text) + (names && `\n引用素材：${names}`);
    if (conversation.messages.length === 0 && conversation.title === '新的创作') {
      conversation.title = text(body.text).slice(0, 22);
    }
    conversation.messages.push({ id: state.id('msg_'), role: 'user', content, created_at: state.clock.iso() });
    const turn: AgentTurnRow = {
      id: state.id('turn_'),
      conversationId: conversation.id,
      accountId: conversation.accountId,
      clientRequestId,
      messageId: state.id('msg_'),
      status: 'queued',
      events: [],
    };
    turns.push(turn);
    takeContext(conversation, { ...(body.context as object), references });

    const before = lastTurns.get(conversation.id) ?? Promise.resolve();
    const work = { context, c, conversation, turn, text: text(body.text), references };
    lastTurns.set(
      conversation.id,
      before.then(() => (isOver(turn) ? undefined : runTurn(work))).catch((error) => endTurn(turn, 'failed', error)),
    );
    return eventStream(c, turn, 0);
  });

  function endTurn(turn: AgentTurnRow, status: 'stopped' | 'failed', error?: unknown): void {
    if (error) console.error(error);
    if (isOver(turn)) return;
    turn.status = status;
    addEvent(state, turn, 'done', { reason: status });
  }
  // Nobody goes on with what was open when the service ended.
  for (const turn of turns) endTurn(turn, 'stopped');

  app.get('/client/agent/turns/:id/events', (c) =>
    eventStream(c, own(c, turns), Math.max(0, Number(c.req.query('after_seq') ?? 0))),
  );
  app.post('/client/agent/turns/:id/stop', (c) => {
    endTurn(own(c, turns), 'stopped');
    return c.json({ success: true });
  });

  app.post('/client/agent/runs/:id/claim', async (c) => {
    const { run, turn } = ownRun(c);
    const deviceId = text((await bodyOf(c)).device_id);
    if (run.outcome || isOver(turn) || (run.claim && run.claim.deviceId !== deviceId)) refuse(409, '本地任务已被领取');
    run.claim ??= { deviceId, token: state.id('claim_') };
    state.save();
    const { skill, args, deadlineAt, claim } = run;
    return c.json({ turn_id: turn.id, claim_token: claim.token, deadline_at: deadlineAt, skill, args });
  });
  app.post('/client/agent/runs/:id/complete', async (c) => {
    const { run, turn } = ownRun(c);
    const body = await bodyOf(c);
    if (!run.claim || body.claim_token !== run.claim.token) refuse(409, '本地任务领取已失效');
    if (run.outcome && JSON.stringify(run.outcome) !== JSON.stringify(body)) refuse(409, '本地任务结果已提交');
    run.outcome = body;
    state.save();
    tell(turn);
    return c.json({ turn_id: turn.id, status: body.status });
  });

  app.get('/client/agent/capabilities', (c) => c.json({ models }));
  app.post('/client/agent/turn', async (c) => {
    const { messages, settings, assets } = await bodyOf(c);
    const last = text((messages as { content: string }[]).at(-1)?.content);
    if (!/图|画|拍/.test(last)) return c.json({ message: '我在。说说想做什么，或先放入图片。' });
    const ids = (assets as { id: string }[]).slice(0, 1).map(({ id }) => id);
    const action = { kind: 'generate_image', prompt: last, asset_ids: ids, count: 1, ...(settings as object) };
    return c.json({ message: '好的，我按这个方向来做。', action });
  });

  function conversationReply({ id, title, createdAt, updatedAt, context: held, messages }: AgentConversationRow) {
    const own = turns.filter((turn) => turn.conversationId === id);
    const open = own.filter((turn) => !isOver(turn)).map((turn) => turn.id);
    return {
      id,
      title,
      created_at: createdAt,
      updated_at: updatedAt,
      context: held,
      messages,
      turns: own.map((turn) => ({
        turn_id: turn.id,
        message_id: turn.messageId,
        status: turn.status,
        latest_seq: turn.events.length,
        client_request_id: turn.clientRequestId,
      })),
      pending_local_runs: runs
        .filter((run) => open.includes(run.turnId) && !run.outcome)
        .map((run) => ({ run_id: run.id })),
    };
  }
}
