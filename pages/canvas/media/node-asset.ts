import { drawableAddress } from '../../core/base/drawable-address.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isAudioNode } from '../document/node-reading.ts';

/** The media of a card, as the asset library would list them. */
export type CanvasMediaRef = LibraryAsset & { kind: 'image' | 'video' };

const unnamed = '画布素材';

/** None for a card without a picture or video that may be drawn: the host would save any file that an address names. */
export function canvasNodeAsset(node: CanvasNode): CanvasMediaRef | undefined {
  if (node.type === 'markdown' || isAudioNode(node)) return undefined;
  const payload = node.current_payload ?? {};
  const preview = drawableAddress(payload.preview_url);
  const url = drawableAddress(payload.download_url) ?? preview;
  if (!url) return undefined;
  return {
    id: node.id,
    type: 'generated_result',
    name: node.title || unnamed,
    originalFileName: textOf(payload.file_name) || node.title || unnamed,
    kind: node.type,
    source: 'generated',
    url,
    previewUrl: preview || url,
    thumbnailUrl: preview || url,
    mimeType: textOf(payload.mime_type),
    size: 0,
    createdAt: node.created_at ?? '',
    updatedAt: node.updated_at ?? '',
    taskId: '',
    tags: [],
    favorite: false,
    usageCount: 0,
    metadata: {},
  };
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
