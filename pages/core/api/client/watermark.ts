import { path } from './path.ts';
import { limitedTo, type Send, whole } from './send.ts';

export const watermarkMethods = (send: Send) => ({
  queryHiddenWatermark: (link: string, clientRequestId?: string) => {
    const body = { link, client_request_id: clientRequestId || undefined };
    return send.post('/api/watermark/hidden/query', body, { ...whole, ...limitedTo(120) });
  },
  recoverHiddenWatermark: async (requestId: string) =>
    send.get(path`/api/watermark/hidden/requests/${requestId}`, { ...whole, ...limitedTo(60) }),
});
