import type { ApiClient } from '../../api/client/create-client.ts';
import { serverQuoteLabel } from '../../api/legacy-generation/quote.ts';

export interface ServerQuote {
  label: string;
  /** Absent where no price was named. */
  points?: number;
}

/** What the service itself would charge for exactly these requests, or why it wouldn't take them. */
export async function serverQuoteEstimate(
  client: Pick<ApiClient, 'quoteGeneration'>,
  requests: readonly Record<string, unknown>[],
  signal: AbortSignal,
): Promise<ServerQuote> {
  let total = 0;
  try {
    for (const request of requests) {
      const quote = await client.quoteGeneration(request, signal);
      if (!quote.allowed) return { label: serverQuoteLabel(quote) };
      total += quote.estimated_points;
    }
  } catch {
    return { label: '服务端报价暂不可用，实际扣点以提交回执为准' };
  }
  const points = Number(total.toFixed(6));
  return { label: `服务端预估 ${points} 点`, points };
}
