import type { Fields } from '../../base/read-first.ts';
import { isAssetImageToken } from '../image-token.ts';
import { copyRequest, foldKey } from '../walk-request.ts';

/** Keys that never leave the client: secrets, account and billing data, prices and the service's own routing. */
export const forbiddenRequestKeys: ReadonlySet<string> = new Set([
  'output_dir',
  'outputDir',
  'api_key',
  'apiKey',
  'secret',
  'secret_key',
  'client_secret',
  'key',
  'billing',
  'password',
  'access_token',
  'auth_token',
  'refresh_token',
  'session_token',
  'id_token',
  'token',
  'cookie',
  'cookies',
  'authorization',
  'charged_points',
  'chargedPoints',
  'estimated_points',
  'estimatedPoints',
  'estimated_model_points',
  'estimatedModelPoints',
  'estimated_duration_points',
  'estimatedDurationPoints',
  'points_per_second',
  'pointsPerSecond',
  'points_per_task',
  'pointsPerTask',
  'supports_video_input',
  'supportsVideoInput',
  'billing_account_id',
  'billingAccountId',
  'actor_user_id',
  'actorUserId',
  'price',
  'unit_price',
  'unitPrice',
  'price_points',
  'pricePoints',
  'cost',
  'cost_points',
  'costPoints',
  'result_url',
  'resultUrl',
  'provider',
  'channel',
  'upstream',
  'upstream_node_id',
  'upstreamNodeId',
  'provider_node_id',
  'providerNodeId',
  'channel_node_id',
  'channelNodeId',
  'upstreamVoiceId',
  'upstream_voice_id',
  'apiBase',
  'api_base',
  'upstream_key',
  'upstreamKey',
  'runninghub',
  'runningHub',
  'runninghub_key',
  'runningHubKey',
  'runninghub_node_id',
  'runningHubNodeId',
  'video_model_label',
  'videoModelLabel',
]);

const forbiddenRequestKeysFolded = new Set(Array.from(forbiddenRequestKeys, foldKey));

const forbiddenKeyPrefixes = [
  'provider',
  'channel',
  'upstream',
  'apikey',
  'secret',
  'credential',
  'password',
  'localpath',
  'outputdir',
  'billing',
];

function isForbiddenKey(key: string): boolean {
  const folded = foldKey(key);
  return forbiddenRequestKeysFolded.has(folded) || forbiddenKeyPrefixes.some((prefix) => folded.startsWith(prefix));
}

/** A copy of the request without forbidden keys at any depth. */
export function stripForbiddenRequestKeys(value: Fields): Fields;
export function stripForbiddenRequestKeys(value: unknown): unknown;
export function stripForbiddenRequestKeys(value: unknown): unknown {
  return copyRequest(value, (key) => !isForbiddenKey(key));
}

/** In the bodies of e-commerce sets `token` names an uploaded image, such as "@图片3"; any other token is a secret. */
export function stripForbiddenKeysKeepImageTokens(value: Fields): Fields;
export function stripForbiddenKeysKeepImageTokens(value: unknown): unknown;
export function stripForbiddenKeysKeepImageTokens(value: unknown): unknown {
  return copyRequest(value, (key, entry) => !isForbiddenKey(key) || (key === 'token' && isAssetImageToken(entry)));
}

/** For lists whose elements are dropped whole when they hold what they shouldn't. */
export function holdsAnyKey(record: Fields, keys: Iterable<string>): boolean {
  return Array.from(keys).some((key) => record[key] !== undefined);
}
