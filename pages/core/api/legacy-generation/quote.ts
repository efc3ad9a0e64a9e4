/*
 * Asks for the price of a request before it is sent and reads the answer. legacyQuoteBody turns a
 * page's request into the body of the question, and parseLegacyQuoteReply checks the reply and
 * keeps only known fields. A refusal can also arrive as a failed request, which quoteOfRefusal
 * reads with the same parser. The feature flags decide per page kind and model whether quotes are
 * in use.
 */
import { businessModeWireName } from '../../base/business-mode.ts';
import { type Fields, isRecord } from '../../base/read-first.ts';
import { finiteNumberOr, recordOrEmpty, scalarText } from '../../base/reply-readers.ts';
import { ApiRequestError } from '../../base/request-errors.ts';
import { refuseUnless } from '../../contracts/refuse-unless.ts';
import { stripForbiddenRequestKeys } from '../../contracts/request-rules/forbidden-keys.ts';
import { workspaceWireName } from '../client/legacy-names.ts';
import { isGiven, textOf } from './request-fields.ts';

/** What the service would charge for a request that isn't sent yet, or why it wouldn't take it. */
export interface LegacyQuoteReply {
  allowed: boolean;
  estimated_points: number;
  charged_points?: number;
  actual_points?: number;
  billing_account_balance?: number | null;
  reason?: string;
}

export function legacyQuoteBody(request: Fields): Fields {
  // The spread comes first so that the translated names and the new id replace the page's own.
  // Each call makes a fresh "quote-" id, so a quote doesn't carry the id of the request it asks
  // about.
  return stripForbiddenRequestKeys({
    ...request,
    business_mode: businessModeWireName(request.business_mode),
    workspace: isGiven(request.workspace) ? workspaceWireName(textOf(request.workspace)) : undefined,
    client_request_id: `quote-${crypto.randomUUID()}`,
  });
}

export function parseLegacyQuoteReply(reply: unknown): LegacyQuoteReply {
  const outer = recordOrEmpty(reply);
  // The quote may lie under data, under detail as in an error's payload, or be the reply itself.
  const quote = recordOrEmpty(outer.data ?? outer.detail ?? outer);
  const { allowed, reason, billing_account_balance: balance } = quote;
  refuseUnless(typeof allowed === 'boolean', '服务端报价缺少 allowed');
  return {
    allowed,
    estimated_points: points(quote.estimated_points),
    ...optionalPoints(quote, 'charged_points'),
    ...optionalPoints(quote, 'actual_points'),
    ...(balance === null ? { billing_account_balance: null } : optionalPoints(quote, 'billing_account_balance')),
    ...(typeof reason === 'string' && { reason }),
  };
}

function optionalPoints(quote: Fields, name: keyof LegacyQuoteReply): Partial<LegacyQuoteReply> {
  // An absent amount stays absent instead of becoming 0; one that is there must be valid.
  return quote[name] === undefined ? {} : { [name]: points(quote[name]) };
}

function points(value: unknown): number {
  // An empty text becomes -1 and is refused below, so a missing price can't pass as 0 points.
  const amount = scalarText(value) === '' ? -1 : finiteNumberOr(value, -1);
  refuseUnless(amount >= 0, '服务端报价点数字段无效');
  return amount;
}

const refusalStatuses = [400, 402, 403, 422, 503];

/** The refusing quote that a failed request carries. */
export function quoteOfRefusal(error: unknown): LegacyQuoteReply | undefined {
  if (!(error instanceof ApiRequestError) || !refusalStatuses.includes(error.status)) return undefined;
  // A payload that holds no valid quote makes the parser throw. That counts as "no quote", so the
  // caller still has the first error to report.
  try {
    const quote = parseLegacyQuoteReply(error.payload);
    return quote.allowed ? undefined : quote;
  } catch {
    return undefined;
  }
}

/** Whether the service quotes requests of this model; the page kind is "image" or "video". */
export function serverQuoteEnabledFor(featurePayload: unknown, pageKind: string, modelId: string): boolean {
  const payload = recordOrEmpty(featurePayload);
  const { feature_flags: flags } = isRecord(payload.data) ? payload.data : payload;
  const { enabled, models } = recordOrEmpty(recordOrEmpty(recordOrEmpty(flags).server_quote_v1)[pageKind]);
  return enabled === true && Array.isArray(models) && models.includes(modelId);
}

export function serverQuoteLabel(quote: LegacyQuoteReply): string {
  // An empty reason also gets the general sentence, which ?? would not do.
  return quote.allowed ? `服务端预估 ${quote.estimated_points} 点` : quote.reason || '当前条件不可提交';
}
