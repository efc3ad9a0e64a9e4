import { bodyOf, type Ctx, data, type Routes, refuse, type ServiceContext, text } from '../app.ts';
import { allPermissions } from '../first-records.ts';
import { olderQueryPath } from '../older-task-replies.ts';
import { hundredths, points } from '../points.ts';
import type { Account, GenerationTask } from '../records.ts';

export function accountRoutes(app: Routes, { state }: ServiceContext): void {
  const { records } = state;

  const balances = (account: Account) => {
    const payer = state.account(account.billingId);
    return {
      actor_user_id: account.id,
      actor_user_name: account.name,
      role: account.role,
      billing_account_id: payer.id,
      billing_account_name: payer.name,
      image_remaining_balance: points(payer.image),
      billing_account_balance: points(payer.image),
      video_remaining_balance: points(payer.video),
      video_valid_until: new Date(state.clock.now() + 200 * 86_400_000).toISOString(),
      today_used: points(state.used(account.id, 'today')),
      daily_point_limit: account.dailyLimit === null ? null : points(account.dailyLimit),
      single_task_point_limit: account.singleTaskLimit === null ? null : points(account.singleTaskLimit),
      permissions: account.permissions,
      next_check_after_seconds: 300,
    };
  };

  app.post('/account/login', async (c) => {
    const { username, password, device_id: deviceId } = await bodyOf(c);
    const account = records.accounts.find(
      (one) => [one.username, one.phone, one.name].includes(text(username)) && !one.deletedAt,
    );
    if (!text(username) || !account || account.password !== password) refuse(401, '账号或密码错误');
    if (account.status === 'disabled') refuse(403, '账号已停用，请联系主账号');
    // A sign-in that only proves the password, for the lock of the template library, leaves the seller signed in.
    const isCheck = text(deviceId).startsWith('plrn-template-verify-');
    for (const other of records.sessions) {
      if (!isCheck && other.accountId === account.id && other.deviceId !== deviceId) other.replaced = true;
    }
    const token = state.id('token-');
    records.sessions.push({ token, accountId: account.id, deviceId: text(deviceId), replaced: false });
    state.save();
    return data(c, { access_token: token, ...balances(account) });
  });

  app.post('/account/logout', (c) => {
    records.sessions = records.sessions.filter((one) => one !== c.get('session'));
    state.save();
    return data(c, { success: true });
  });

  // The host's account check reads the id at the top level.
  app.get('/account/me', (c) => c.json({ ...balances(c.get('account')), username: c.get('account').username }));
  app.get('/account/quota', (c) => data(c, balances(c.get('account'))));
  app.get('/account/session/check', (c) => data(c, balances(c.get('account'))));

  app.get('/account/history', (c) => {
    const account = c.get('account');
    const mine = records.tasks
      .filter((task) => (account.role === 'main' ? payerOf(task) === account.id : task.accountId === account.id))
      .reverse();
    const offset = Math.max(0, Number(c.req.query('offset') ?? 0));
    const limit = Math.min(200, Math.max(1, Number(c.req.query('limit') ?? 50)));
    return data(c, { items: mine.slice(offset, offset + limit).map(historyItem), total: mine.length });
  });
  const payerOf = (task: GenerationTask) => state.account(task.accountId).billingId;
  const historyItem = (task: GenerationTask) => ({
    task_id: task.id,
    client_request_id: task.clientRequestId,
    actor_user_id: task.accountId,
    actor_user_name: state.account(task.accountId).name,
    model_id: task.model,
    workspace: task.workspace,
    task_type: text(task.body.task_type) || task.workspace,
    business_mode: task.businessMode,
    status: historyStatus(task),
    output_count: task.outputs.length,
    // A failed task gives its points back.
    charged_points: historyStatus(task) === 'failed' ? 0 : points(task.points),
    created_at: new Date(task.createdAt).toISOString(),
    ...(task.clientRequestId.startsWith('pose:') && { task_kind: 'pose', pose_mode: task.body.mode }),
    query_path: task.route === 'v2' ? `/client/generation-v2/tasks/${task.id}` : olderQueryPath(task),
  });
  const historyStatus = (task: GenerationTask) => {
    if (state.clock.now() < task.readyAt || task.outcome === 'stuck') return 'running';
    return task.outcome === 'failed' ? 'failed' : 'completed';
  };

  const mainOnly = (c: Ctx): Account => {
    const account = c.get('account');
    if (account.role !== 'main') refuse(403, '只有主账号可以管理子账号');
    return account;
  };
  const subaccount = (sub: Account) => {
    const used = state.used(sub.id, 'ever');
    return {
      id: sub.id,
      name: sub.name,
      username: sub.username,
      phone: sub.phone,
      total_point_limit: sub.totalLimit === null ? null : points(sub.totalLimit),
      daily_point_limit: sub.dailyLimit === null ? null : points(sub.dailyLimit),
      single_task_point_limit: sub.singleTaskLimit === null ? null : points(sub.singleTaskLimit),
      used_points: points(used),
      remaining_points: sub.totalLimit === null ? null : points(Math.max(0, sub.totalLimit - used)),
      status: sub.status,
      workspace_permissions: sub.permissions,
      deleted_at: sub.deletedAt,
      disabled_at: sub.status === 'disabled' ? state.clock.iso() : null,
    };
  };
  const ownSub = (c: Ctx) => {
    const main = mainOnly(c);
    const sub = records.accounts.find(
      (one) => String(one.id) === c.req.param('id') && one.billingId === main.id && one.role === 'sub',
    );
    return sub ?? refuse(404, '子账号不存在');
  };

  app.get('/account/subaccounts', (c) => {
    const main = mainOnly(c);
    const subs = records.accounts.filter((one) => one.role === 'sub' && one.billingId === main.id && !one.deletedAt);
    return data(c, { items: subs.map(subaccount), total: subs.length });
  });
  app.post('/account/subaccounts', async (c) => {
    const main = mainOnly(c);
    const body = await bodyOf(c);
    const username = text(body.username);
    if (!username || !text(body.password)) refuse(422, '请填写子账号和密码');
    if (records.accounts.some((one) => one.username === username && !one.deletedAt)) refuse(409, '该账号已存在');
    const sub: Account = {
      id: Math.max(...records.accounts.map((one) => one.id)) + 1,
      username,
      password: String(body.password),
      name: text(body.name) || username,
      phone: text(body.phone),
      role: 'sub',
      billingId: main.id,
      image: 0,
      video: 0,
      permissions: Array.isArray(body.permissions) ? body.permissions.map(String) : allPermissions,
      dailyLimit: hundredths(body.daily_point_limit),
      singleTaskLimit: hundredths(body.single_task_point_limit),
      totalLimit: hundredths(body.total_point_limit),
      status: 'active',
      deletedAt: null,
    };
    records.accounts.push(sub);
    state.save();
    return data(c, subaccount(sub));
  });
  app.patch('/account/subaccounts/:id', async (c) => {
    const sub = ownSub(c);
    const body = await bodyOf(c);
    if ('total_point_limit' in body) sub.totalLimit = hundredths(body.total_point_limit);
    state.save();
    return data(c, subaccount(sub));
  });
  const remove = (c: Ctx) => {
    const sub = ownSub(c);
    sub.deletedAt = state.clock.iso();
    state.save();
    return data(c, { success: true });
  };
  app.delete('/account/subaccounts/:id', remove);
  app.post('/account/subaccounts/:id/delete', remove);
  app.post('/account/subaccounts/:id/disable', (c) => {
    ownSub(c).status = 'disabled';
    state.save();
    return data(c, { success: true });
  });

  for (const [path, title] of [
    ['/account/register/page', '注册账号'],
    ['/account/password/page', '修改密码'],
  ] as const) {
    app.get(path, (c) => c.html(`<!doctype html><meta charset="utf-8"><title>${title}</title><h1>${title}</h1>`));
  }
}
