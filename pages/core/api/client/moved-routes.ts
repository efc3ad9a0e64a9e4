import { isMissingRoute, tryRoutes } from '../../base/try-routes.ts';
import type { Body, CallOptions, Send } from './send.ts';

type Route = readonly [method: string, path: string, body?: Body];

const isUnavailable = (error: unknown) =>
  isMissingRoute(error) || (error instanceof Error && error.message.includes('接口暂不可用'));

/** An operation that the service offers under one of several routes, newest first. */
export function sendToFirst(send: Send, routes: readonly [Route, ...Route[]], options?: CallOptions): Promise<unknown> {
  return tryRoutes(routes, ([method, path, body]) => send.request(method, path, body, options), isUnavailable);
}
