/*
 * Cuts a clip along one fixed path: check the arguments, fetch the source, trim, save, upload, and
 * answer with a single reference of role 'result'. The steps that do the work come in through the
 * context. After each awaited step the abort signal and the account are checked again, so a run
 * that has ended goes no further.
 */
import type { PublicMediaRequest } from '../../../bridge/assets.ts';
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { type AgentWireReference, isHttpsAddress } from '../runtime/records.ts';

const longestClip = 300;

interface VideoTrimContext {
  signal: AbortSignal;
  /** Throws once the account has changed. */
  check: () => void;
  read: (request: PublicMediaRequest) => Promise<File>;
  trim: (source: File, span: { startSeconds: number; endSeconds: number; signal: AbortSignal }) => Promise<File>;
  /** Keeps the clip in the library of this computer. */
  save: (clip: File) => Promise<Pick<LibraryAsset, 'id' | 'name'>>;
  upload: (clip: File) => Promise<string>;
}

/** Cuts a part out of a video on this computer. */
export async function trimVideoForAgent(
  args: Fields,
  { signal, check, read, trim, save, upload }: VideoTrimContext,
): Promise<{ items: AgentWireReference[] }> {
  const { name, url, start, end } = readArguments(args);
  // The checks come after the await, because an abort or a change of account can happen while the
  // work runs; the throw then drops its result.
  const step = async <Result>(work: Promise<Result>): Promise<Result> => {
    const result = await work;
    signal.throwIfAborted();
    check();
    return result;
  };
  signal.throwIfAborted();
  check();
  const source = await step(read({ url, name, kind: 'video' }));
  const clip = await step(trim(source, { startSeconds: start, endSeconds: end, signal }));
  if (!clip.size || clip.type !== 'video/mp4') throw new Refusal('本地裁剪未返回有效视频');
  const saved = await step(save(clip));
  const address = await step(upload(clip));
  // Saving came before uploading, so the clip is already in the library here and only its public
  // address is missing.
  if (!isHttpsAddress(address)) throw new Refusal('视频已经在本地保存，上传未完成');
  return { items: [{ asset_id: saved.id, name: saved.name, url: address, kind: 'video', role: 'result' }] };
}

function readArguments({ source, asset_id: assetId, start_seconds: start, end_seconds: end }: Fields) {
  const isSource = isRecord(source) && source.asset_id === assetId && source.kind === 'video';
  // Both ends must be finite numbers, not numeric strings. Exactly 300 seconds still passes: 10 to
  // 310 is accepted, 10 to 310.5 is refused.
  const isRange = isTime(start) && isTime(end) && start >= 0 && end > start && end - start <= longestClip;
  if (!isSource || !isHttpsAddress(source.url) || !isRange) throw new Refusal('裁剪素材或时间范围无效');
  return { url: source.url, name: typeof source.name === 'string' ? source.name : 'source.mp4', start, end };
}

const isTime = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
