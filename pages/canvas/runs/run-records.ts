/*
 * Recognises the runs in replies, and describes what a run started from so that its result can be
 * told apart later. The sender puts the copy from runSnapshot into the journal before it sends.
 * Recovery then holds the card against that copy with hasNewResult, where a higher version points
 * to a result that has arrived.
 */
import { isRecord } from '../../core/base/read-first.ts';
import { type CanvasEdge, type CanvasNode, type CanvasRun, runStatuses } from '../document/canvas-records.ts';
import { isSame } from '../document/document-state.ts';
import { nodeAssetId } from '../document/node-reading.ts';
import type { RunEntry } from './run-journal.ts';

export const isCanvasRun = (value: unknown): value is CanvasRun =>
  isRecord(value) && Boolean(value.run_id) && runStatuses.some((status) => status === value.status);

/**
 * Whatever is neither pending nor running counts as over, so a status added to runStatuses would
 * end a run here.
 */
export const isRunOver = ({ status }: CanvasRun) => status !== 'pending' && status !== 'running';

/**
 * Their order becomes the key order of the copy, and the journal compares snapshots as JSON text.
 */
const editorFields = [
  'message',
  'logical_model_key',
  'media_type',
  'aspect_ratio',
  'resolution',
  'size',
  'duration_seconds',
  'generate_audio',
  'generate_count',
  'business_mode',
  'canvas_derivative_spec',
];

/** What a run starts from, as a copy that no later change reaches. */
export function runSnapshot(
  node: CanvasNode,
  edges: readonly CanvasEdge[],
  nodeById: ReadonlyMap<string, CanvasNode>,
  otherNodeIds: readonly string[],
): RunEntry['snapshot'] {
  const settings = node.editor_state ?? {};
  const references = edges
    .filter((edge) => edge.target_node_id === node.id)
    .map((edge) => {
      // The source card may be missing. Then version, assetId and url drop out of the JSON below,
      // and only nodeId and edgeType remain.
      const source = nodeById.get(edge.source_node_id);
      return {
        nodeId: edge.source_node_id,
        edgeType: edge.edge_type,
        version: source?.current_version,
        assetId: source && nodeAssetId(source),
        url: source?.current_payload?.download_url || source?.current_payload?.preview_url,
      };
    });
  // Null and undefined are left out, while false and 0 stay: a film without sound keeps
  // generate_audio: false.
  const editor = Object.fromEntries(
    editorFields.filter((name) => (settings[name] ?? undefined) !== undefined).map((name) => [name, settings[name]]),
  );
  const cards = otherNodeIds.length > 0 && { otherNodeIds };
  return JSON.parse(JSON.stringify({ editor, references, version: node.current_version, ...cards }));
}

/** Whether the card holds a result that came after this run was sent. Media that the seller has put there are none. */
export const hasNewResult = (
  { current_version, current_payload, last_output_payload }: CanvasNode,
  { snapshot }: RunEntry,
): boolean =>
  current_version > (snapshot.version ?? Number.POSITIVE_INFINITY) && isSame(current_payload, last_output_payload);
