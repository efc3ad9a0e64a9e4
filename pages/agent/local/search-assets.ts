import type { Fields } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { agentFileKind } from '../runtime/file-kind.ts';
import type { AgentWireReference } from '../runtime/records.ts';

const mostItems = 8;

interface AssetSearchContext {
  /** Undefined: the page runs outside the program. */
  list: ((filter: { query: string; kind: 'image' | 'video' }) => Promise<readonly LibraryAsset[]>) | undefined;
  read: (asset: LibraryAsset) => Promise<File>;
  /** Gives the public address; '' when there is none. */
  upload: (file: File, role: string) => Promise<string>;
  /** Throws once the step is no longer wanted. */
  check: () => void;
}

/** Finds files in the library of this computer and brings them to the service. */
export async function searchAssetsForAgent(
  args: Fields,
  { list, read, upload, check }: AssetSearchContext,
): Promise<{ items: AgentWireReference[] }> {
  if (!list) throw new Refusal('读取本机素材需要在Pelorin客户端中运行');
  const kind = args.kind === 'video' ? 'video' : 'image';
  const found = await list({ query: String(args.query ?? ''), kind });
  check();
  const items: AgentWireReference[] = [];
  for (const asset of found.filter((one) => one.kind === kind).slice(0, limitOf(args.limit))) {
    const file = await read(asset);
    check();
    if (agentFileKind(file) !== kind) throw new Refusal('素材类型与请求不一致');
    const url = await upload(file, kind === 'video' ? 'video_reference' : 'product');
    check();
    if (!url) throw new Refusal('素材上传未完成');
    items.push({ asset_id: asset.id, name: asset.name, url, kind, role: 'reference' });
  }
  return { items };
}

function limitOf(value: unknown): number {
  const limit = Math.trunc(Number(value));
  return limit > 0 ? Math.min(limit, mostItems) : mostItems;
}
