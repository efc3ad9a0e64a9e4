import { useEffect, useState } from 'react';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { serverQuoteEnabledFor } from '../core/api/legacy-generation/quote.ts';
import { type ServerQuote, serverQuoteEstimate } from '../core/tasks/image-requests/server-quote.ts';

type QuoteClient = Pick<ApiClient, 'quoteGeneration'>;

interface ServerQuoteEstimate {
  /** The service quotes this model itself; a page shows its own estimate otherwise. */
  enabled: boolean;
  label: string;
  /**
   * For a press, since the price may be old: asks again and shows the answer. False where the seller has read another
   * price. Without an answer the shown one stays.
   */
  isStillRight: (signal: AbortSignal) => Promise<boolean>;
}

const typingPauseMs = 600;

/** The service's price for the requests that a form would send now, once nobody has typed for a moment. */
export function useServerQuoteEstimate(
  client: QuoteClient,
  featurePermissions: unknown,
  featureGroup: string,
  model: string,
  requests: readonly Record<string, unknown>[],
): ServerQuoteEstimate {
  const enabled = serverQuoteEnabledFor(featurePermissions, featureGroup, model);
  const requestText = requests.length > 0 ? JSON.stringify(requests) : '';
  const [quoted, setQuoted] = useState<ServerQuote & { client: QuoteClient; requestText: string }>();

  useEffect(() => {
    if (!enabled || !requestText) return undefined;
    const ended = new AbortController();
    const timer = setTimeout(async () => {
      const quote = await serverQuoteEstimate(client, JSON.parse(requestText), ended.signal);
      if (!ended.signal.aborted) setQuoted({ client, requestText, ...quote });
    }, typingPauseMs);
    return () => {
      clearTimeout(timer);
      ended.abort();
    };
  }, [client, enabled, requestText]);

  const shown = quoted?.client === client && quoted.requestText === requestText ? quoted : undefined;

  async function isStillRight(signal: AbortSignal): Promise<boolean> {
    if (!enabled || !requestText) return true;
    const quote = await serverQuoteEstimate(client, JSON.parse(requestText), signal);
    if (quote.points === undefined) return true;
    setQuoted({ client, requestText, ...quote });
    return shown?.points === undefined || shown.points === quote.points;
  }

  const label = requestText ? (shown?.label ?? '等待服务端报价') : '填写文案后显示预估';
  return { enabled, label, isStillRight };
}
