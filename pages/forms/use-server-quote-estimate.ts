import { useEffect, useState } from 'react';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { serverQuoteEnabledFor } from '../core/api/legacy-generation/quote.ts';
import { serverQuoteEstimate } from '../core/tasks/image-requests/server-quote.ts';

type QuoteClient = Pick<ApiClient, 'quoteGeneration'>;

interface ServerQuoteEstimate {
  /** The service quotes this model itself; a page shows its own estimate otherwise. */
  enabled: boolean;
  label: string;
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
  const [quoted, setQuoted] = useState<{ client: QuoteClient; requestText: string; label: string }>();

  useEffect(() => {
    if (!enabled || !requestText) return undefined;
    const ended = new AbortController();
    const timer = setTimeout(async () => {
      const label = await serverQuoteEstimate(client, JSON.parse(requestText), ended.signal);
      if (!ended.signal.aborted) setQuoted({ client, requestText, label });
    }, typingPauseMs);
    return () => {
      clearTimeout(timer);
      ended.abort();
    };
  }, [client, enabled, requestText]);

  if (!requestText) return { enabled, label: '填写文案后显示预估' };
  const isCurrent = quoted?.client === client && quoted.requestText === requestText;
  return { enabled, label: isCurrent ? quoted.label : '等待服务端报价' };
}
