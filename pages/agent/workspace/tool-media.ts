/*
 * Reads the media for a tool card out of the raw result of a step. Entries with their own id and
 * address are preferred; without any, bare addresses are used.
 */
import type { AgentAsset } from '../conversation.ts';
import { agentReferencesFromWire, isHttpsAddress, recordsOf } from '../runtime/records.ts';
import type { AgentToolStep } from '../stream/turn.ts';

/** Without an id it can only be looked at. */
export type ToolMedium = Pick<AgentAsset, 'id' | 'name' | 'kind' | 'url'>;

const videoTools = ['video_generate', 'video_trim'];
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The pictures and videos that a step has made or found. */
export function toolResultMedia({ name: tool, result = {} }: Pick<AgentToolStep, 'name' | 'result'>): ToolMedium[] {
  const { references, items, result_urls: urls, asset_ids: ids, media_type: type } = result;
  // An array of `references`, even an empty one, keeps `items` from being read.
  const named = recordsOf(Array.isArray(references) ? references : items).filter(
    (entry) => typeof entry.asset_id === 'string' && typeof entry.url === 'string',
  );
  if (named.length > 0)
    return agentReferencesFromWire(named).map(({ id, name, kind, url }) => ({ id, name, kind, url }));
  const kind = type === 'video' || videoTools.includes(tool) ? 'video' : 'image';
  return listOf(urls).flatMap((url, index) => {
    // Paired by position before an address is dropped, so a skipped one doesn't shift the ids and
    // numbers after it.
    const id = listOf(ids)[index];
    if (!isHttpsAddress(url)) return [];
    return { id: typeof id === 'string' ? id : '', name: `生成结果 ${index + 1}`, kind, url };
  });
}
