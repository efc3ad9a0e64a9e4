import { isRecord } from './read-first.ts';

const missingRouteStatuses = new Set<unknown>([404, 405, 501]);

/** Whether the service answered that it doesn't have this route. */
export function isMissingRoute(error: unknown): boolean {
  return isRecord(error) && missingRouteStatuses.has(error.status);
}

/**
 * Calls the routes in order and moves on only when the service doesn't have one. Any other failure is passed on: the
 * service may have done the work already.
 */
export async function tryRoutes<Route, T>(
  routes: readonly [Route, ...Route[]],
  call: (route: Route) => Promise<T>,
  isMissing: (error: unknown) => boolean = isMissingRoute,
): Promise<T> {
  const [route, next, ...rest] = routes;
  try {
    return await call(route);
  } catch (error) {
    if (next === undefined || !isMissing(error)) throw error;
  }
  return tryRoutes([next, ...rest], call, isMissing);
}
