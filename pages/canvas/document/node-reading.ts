import { isDrawableAddress } from '../../core/base/drawable-address.ts';
import { type Fields, readFirstText } from '../../core/base/read-first.ts';
import type { CanvasNode } from './canvas-records.ts';

type Content = Pick<CanvasNode, 'current_payload' | 'editor_state'>;
type Kind = Pick<CanvasNode, 'type' | 'editor_state'>;
type Progress = Pick<CanvasNode, 'status' | 'active_run'>;

/** Undo shows it until the canvas is read again. Nothing can be done with it but to save what it holds. */
export const isDeletedNode = ({ status }: Pick<CanvasNode, 'status'>) => status === 'deleted';

export const deletedForGood = '已删除的节点无法恢复，需要的内容请先下载或复制';

/** An audio card is a video card that says so. */
export const isAudioNode = ({ type, editor_state }: Kind) => type === 'video' && editor_state?.media_type === 'audio';

/** A video card that shows a film. */
export const isFilmNode = (node: Kind) => node.type === 'video' && !isAudioNode(node);

export const nodeTypeLabel = (node: Kind) =>
  node.type === 'markdown' ? '文本' : node.type === 'image' ? '图片' : isAudioNode(node) ? '音频' : '视频';

/** What its card shows as busy. */
export const isNodeRunning = ({ status, active_run }: Progress) => status === 'running' || Boolean(active_run);

/** No new run may begin, and its content belongs to the service. */
export const isNodeBusy = (node: Progress) => isNodeRunning(node) || node.status === 'pending';

const firstTextOf = (fields: Fields | null | undefined, names: readonly string[]) =>
  names
    .map((name) => fields?.[name])
    .find((value): value is string => typeof value === 'string' && value.trim() !== '') ?? '';

/** The address that the card shows, the first that may be drawn. */
export function nodeMediaAddress({ current_payload }: Pick<CanvasNode, 'current_payload'>): string {
  const { preview_url, download_url, url, thumbnail_url } = current_payload ?? {};
  return [preview_url, download_url, url, thumbnail_url].find(isDrawableAddress) ?? '';
}

const mediaFields = ['asset_id', 'assetId', 'preview_url', 'download_url', 'url', 'thumbnail_url'];

const mediaOf = ({ current_payload }: Content) =>
  mediaFields.map((field) => current_payload?.[field]).find((value) => value);

/**
 * Names what a card shows; '' without a picture or video. The card's version stays out of it: it also rises when only the
 * length of a video was saved.
 */
export function mediaKeyOf(node: Content & Kind): string {
  const media = node.type !== 'markdown' && !isAudioNode(node) && mediaOf(node);
  return media ? JSON.stringify([node.type, media]) : '';
}

/** The text that a text card shows and copies. */
export function nodeDocumentText({ current_payload, editor_state }: Content): string {
  return (
    firstTextOf(current_payload, ['markdown', 'text', 'excerpt']) || firstTextOf(editor_state, ['current_markdown'])
  );
}

/** What a prompt says beside these texts, each in lines of its own. */
export const withoutTexts = (prompt: string, texts: readonly string[]): string =>
  texts
    .filter((text) => text.trim() !== '')
    .reduce((rest, text) => `\n${rest}\n`.replace(`\n${text.trim()}\n`, '\n').trim(), prompt.trim());

/** Whether both give the same to the cards that they feed. */
export const feedAlike = (one: CanvasNode, other: CanvasNode): boolean =>
  one.type === 'markdown' ? nodeDocumentText(one) === nodeDocumentText(other) : mediaOf(one) === mediaOf(other);

/** Also where another reading of the canvas has brought another address of the same picture. */
export const feedsAsBefore = (before: CanvasNode, now: CanvasNode): boolean =>
  before.current_version === now.current_version || feedAlike(before, now);

/** The service's id of an upload that the signed-in account has made. */
export const nodeAssetId = ({ current_payload }: Pick<CanvasNode, 'current_payload'>) =>
  readFirstText(current_payload, ['asset_id', 'assetId']);

/** An address that the service can reach too. */
export function isCloudAddress(value: unknown): value is string {
  if (typeof value !== 'string' || !URL.canParse(value)) return false;
  const { protocol, hostname } = new URL(value);
  return (protocol === 'https:' || protocol === 'http:') && hostname !== '';
}

/** Whether a card differs in nothing but its place and size, as it does while it is dragged. */
export function hasSameContent(one: CanvasNode, other: CanvasNode): boolean {
  if (one === other) return true;
  const fields = Object.keys(other) as (keyof CanvasNode)[];
  return fields.every((field) => field === 'position' || field === 'size' || one[field] === other[field]);
}
