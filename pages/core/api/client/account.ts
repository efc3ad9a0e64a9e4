import { recordText } from '../../base/reply-readers.ts';
import { refusal, unwrapApiEnvelope } from '../transport/reply-envelope.ts';
import { query } from './path.ts';
import { type Body, refusable, type Send, whole } from './send.ts';

export const accountMethods = (send: Send) => ({
  /** Signs in with `username`, `password` and `device_id`; no earlier token goes along. */
  async login(body: Body) {
    const reply = await send.post('/account/login', body, { ...refusable, ...whole, accessToken: '' });
    const session = unwrapApiEnvelope(reply);
    if (!recordText(session, ['access_token'])) throw refusal(reply);
    return session;
  },
  /** Ends the sign-in of that token, which may be another than the client's own. */
  logout: (accessToken: string) => send.post('/account/logout', undefined, { accessToken }),
  fetchAccountProfile: () => send.get('/account/me'),
  fetchQuota: () => send.get('/account/quota', refusable),
  checkSession: () => send.get('/account/session/check', refusable),
  fetchAccountHistory: async (limit = 50, offset = 0) =>
    send.get(`/account/history${query({ limit, offset })}`, refusable),
  listHistory: () => send.get('/account/history?limit=50&offset=0'),
  listSubaccounts: () => send.get('/account/subaccounts', refusable),
  createSubaccount: (body: Body) => send.post('/account/subaccounts', body, refusable),
});
