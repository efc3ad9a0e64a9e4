/*
 * Turns an unknown value from a page into a typed request, or throws. The name and length are
 * checked first, then the address, route, query, headers and body, so a later check can rely on
 * the earlier ones. The method is not read from the request: the route decides it, and it in turn
 * decides whether a body is required or forbidden.
 */
import { fieldsOf } from '../bridge/read-arguments.ts';

export interface CheckedStreamRequest {
  streamId: string;
  url: URL;
  method: 'GET' | 'POST';
  headers: Record<string, string>;
  /** Only of a POST. */
  body?: string;
}

/**
 * Leaves out slash, dot and percent sign, so an id in a path is exactly one segment and can't hold
 * an encoded character.
 */
const id = '[A-Za-z0-9_-]{1,128}';
const streamIdPattern = new RegExp(`^${id}$`);
const messagesPath = new RegExp(`^/client/agent/conversations/${id}/messages$`);
const eventsPath = new RegExp(`^/client/agent/turns/${id}/events$`);

const allowedHeaders = ['authorization', 'accept', 'content-type', 'last-event-id'];
const longestUrl = 2048;
const mostHeaderBytes = 8192;
const mostBodyBytes = 256 * 1024;

/**
 * Reads a page's request for an event stream. The page's token goes out with it, so only the agent's two routes of our
 * own service are let through. Throws the code of the first thing that is wrong.
 */
export function validateRequest(baseUrl: string, request: unknown): CheckedStreamRequest {
  const { streamId, url: address, headers, body } = fieldsOf(request);
  const isNamed = typeof streamId === 'string' && streamIdPattern.test(streamId);
  if (!isNamed || typeof address !== 'string' || address.length > longestUrl) throw new Error('invalid_stream_request');

  const url = new URL(address);
  const method = methodOf(url, servicePath(new URL(baseUrl), url, address));
  const checked = { streamId, url, method, headers: checkHeaders(headers) };
  if (method === 'GET') {
    if (body !== undefined) throw new Error('invalid_stream_body');
    return checked;
  }
  return { ...checked, body: checkBody(body) };
}

/** The path below the service's own. */
function servicePath(base: URL, url: URL, address: string): string {
  const isWeb = base.protocol === 'http:' || base.protocol === 'https:';
  // `/api/` and `/api` both give `/api`, and a bare `/` gives an empty prefix.
  const prefix = base.pathname.replace(/\/+$/, '');
  // An empty fragment leaves no trace in the parsed address.
  const isPlain = !url.username && !url.password && !address.includes('#');
  // The slash after the prefix keeps `/apis/x` from passing for `/api`. The path is the parsed
  // one, in which `..` is already resolved.
  if (!isWeb || url.origin !== base.origin || !isPlain || !url.pathname.startsWith(`${prefix}/`)) {
    throw new Error('invalid_stream_url');
  }
  return url.pathname.slice(prefix.length);
}

function methodOf({ search, searchParams }: URL, path: string): 'GET' | 'POST' {
  if (messagesPath.test(path)) {
    if (search) throw new Error('invalid_stream_query');
    return 'POST';
  }
  if (!eventsPath.test(path)) throw new Error('invalid_stream_route');
  // Repeated names stay separate pairs here, so `after_seq` given twice is caught by the count. An
  // empty list passes, which makes the parameter optional.
  const parameters = [...searchParams];
  const isKnown = parameters.every(([name, value]) => name === 'after_seq' && /^\d{1,12}$/.test(value));
  if (!isKnown || parameters.length > 1) throw new Error('invalid_stream_query');
  return 'GET';
}

function checkHeaders(given: unknown): Record<string, string> {
  const invalid = () => new Error('invalid_stream_headers');
  // Missing headers count as none. Null and arrays need their own tests, since `typeof` calls them
  // objects too.
  if (given !== undefined && (typeof given !== 'object' || given === null || Array.isArray(given))) throw invalid();
  const entries = Object.entries(given ?? {}).map(([name, value]): [string, string] => {
    const isAllowed = allowedHeaders.includes(name.toLowerCase());
    // Line breaks would end the header early, so a value could otherwise add headers that are not
    // in the list.
    if (!isAllowed || typeof value !== 'string' || /[\r\n\0]/.test(value)) throw invalid();
    return [name, value];
  });
  // Names and values count together, in UTF-8 bytes.
  if (Buffer.byteLength(entries.flat().join('')) > mostHeaderBytes) throw invalid();
  return Object.fromEntries(entries);
}

function checkBody(body: unknown): string {
  // The size is tested before parsing, so an oversized text is never parsed. The text itself is
  // returned, not a new serialisation of it.
  if (typeof body === 'string' && Buffer.byteLength(body) <= mostBodyBytes && isJsonRecord(body)) return body;
  throw new Error('invalid_stream_body');
}

function isJsonRecord(text: string): boolean {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value !== null && !Array.isArray(value);
  } catch {
    return false;
  }
}
