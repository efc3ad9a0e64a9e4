import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { cors } from 'hono/cors';
import { HTTPException } from 'hono/http-exception';
import type { EventFault, Faults } from './faults.ts';
import type { Account, AnalysisFault, Outcome, PictureSize, Session } from './records.ts';
import type { ServiceState } from './state.ts';

export type Env = {
  Bindings: HttpBindings;
  Variables: {
    account: Account;
    session: Session;
    /** What a fault does to the events that this request streams. */
    events?: EventFault;
    /** What a fault does to an order of prompts. */
    analysis?: AnalysisFault;
    /** What a fault decided for the task that this request starts. */
    outcome?: { outcome: Outcome; delayMs?: number; decideMs?: number; size?: PictureSize };
  };
};
export type Routes = Hono<Env>;
export type Ctx = Context<Env>;

export interface ServiceContext {
  state: ServiceState;
  faults: Faults;
  /** Address of the media host, without a slash at its end. */
  mediaAddress: string;
  apiAddress: string;
  /** The bucket of private pictures. */
  storageAddress: string;
}

/** The reply frame of most routes. */
export const data = (c: Ctx, value: unknown) => c.json({ code: 0, data: value });

export function refuse(status: number, detail: string, errorCode?: string, more: Record<string, unknown> = {}): never {
  return refuseWith(status, { detail, ...(errorCode && { error_code: errorCode }), ...more });
}

/** For the refusals whose whole record is agreed on. */
export function refuseWith(status: number, body: Record<string, unknown>): never {
  throw new HTTPException(status as 400, {
    res: new Response(JSON.stringify(body), { status, headers: { 'content-type': 'application/json' } }),
  });
}

/** The JSON record that a request carries; anything else is refused as the service would. */
export async function bodyOf(c: Ctx): Promise<Record<string, unknown>> {
  const value: unknown = await c.req.json().catch(() => undefined);
  if (typeof value !== 'object' || value === null || Array.isArray(value)) refuse(422, '请求格式不正确');
  return value as Record<string, unknown>;
}

export const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

const openPaths = ['/account/login', '/client/app/version', '/account/register/page', '/account/password/page'];

export function createApp({ state, faults }: ServiceContext): Routes {
  const app = new Hono<Env>();
  app.use('*', cors({ origin: '*', allowHeaders: ['*', 'authorization', 'content-type'], exposeHeaders: ['*'] }));
  app.use('*', withFaults(faults));
  app.use('*', signedIn(state));
  app.notFound((c) => c.json({ detail: 'Not Found' }, 404));
  app.onError((error, c) => {
    if (error instanceof HTTPException) return error.getResponse();
    console.error(error);
    return c.json({ detail: 'Internal Server Error' }, 500);
  });
  return app;
}

/** Lets the ordered faults strike, before and after the request does its work. */
function withFaults(faults: Faults): MiddlewareHandler<Env> {
  return async (c, next) => {
    const isJson = /json/.test(c.req.header('content-type') ?? '');
    const struck = faults.strike({
      path: c.req.path + new URL(c.req.url).search,
      method: c.req.method,
      text: isJson ? await c.req.text().catch(() => '') : '',
    });
    const breakOff = () => {
      c.env.outgoing.destroy();
      return RESPONSE_ALREADY_SENT;
    };
    for (const fault of struck) {
      if (fault.kind === 'refuse') return c.json(fault.body, fault.status as 400);
      if (fault.kind === 'late') await new Promise((go) => setTimeout(go, fault.ms));
      if (fault.kind === 'drop-request') return breakOff();
      if (fault.kind === 'events') c.set('events', fault);
      if (fault.kind === 'outcome') c.set('outcome', fault);
      if (fault.kind === 'analysis') c.set('analysis', fault.answer);
    }
    await next();
    const no = { success: false, detail: '服务暂时不可用' };
    for (const fault of struck) {
      if (fault.kind === 'error-after') c.res = c.json(no, fault.status as 502);
      if (fault.kind === 'hold-reply') await faults.hold(fault);
      if (fault.kind === 'drop-reply') c.res = breakOff();
    }
  };
}

/** Only a valid session gets past, but for the few paths that need none. */
function signedIn(state: ServiceState): MiddlewareHandler<Env> {
  return async (c, next) => {
    const { path } = c.req;
    if (openPaths.includes(path) || path.startsWith('/storage/')) return next();
    const token = /^Bearer (.+)$/.exec(c.req.header('authorization') ?? '')?.[1];
    const session = state.records.sessions.find((one) => one.token === token);
    if (!session) refuse(401, '未登录或登录已过期，请重新登录');
    if (session.replaced) refuse(401, '账号已在其他设备登录，本设备已下线');
    const account = state.account(session.accountId);
    if (account.status === 'disabled' || account.deletedAt) refuse(403, '账号已停用，请联系主账号');
    c.set('session', session);
    c.set('account', account);
    return next();
  };
}
