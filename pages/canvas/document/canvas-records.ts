import type { Fields } from '../../core/base/read-first.ts';

/** Units of the board, whose y axis points down. */
export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** What the board shows: a point of the board appears at its coordinates times `zoom`, plus x and y. */
export interface CanvasViewport extends Point {
  zoom: number;
}

export const canvasNodeTypes = ['markdown', 'image', 'video'] as const;
export type CanvasNodeType = (typeof canvasNodeTypes)[number];

/** A card, as the service keeps it. Cards that the service doesn't know yet have an id of their own kind. */
export interface CanvasNode {
  id: string;
  type: CanvasNodeType;
  title: string;
  /** Top left corner. */
  position: Point;
  size: Size;
  z_index: number;
  /** The service named none that could be used. This one is sent only once the seller has moved the card. */
  isPlaceUnknown?: boolean;
  /** "running", "pending" and "failed" tell of its last run; "deleted": undo shows it, and the service no longer has it. */
  status: string;
  /** Rises whenever content is committed. */
  current_version: number;
  current_payload: Fields | null;
  /** Settings and drafts. */
  editor_state: Fields | null;
  last_output_payload: Fields | null;
  last_run_error: string | null;
  last_run_failure_context: Fields | null;
  /** Id of the run under way. */
  active_run: string | null;
  card_role: string;
  input_slot: unknown;
  created_at: string;
  updated_at: string;
}

/** A reference is a picture or video for the target; an instruction feeds text too; derived targets come from the source. */
export type CanvasEdgeType = 'instruction' | 'reference' | 'derived';

export interface CanvasEdge {
  id: string;
  source_node_id: string;
  target_node_id: string;
  source_handle: string | null;
  target_handle: string | null;
  edge_type: CanvasEdgeType;
  label: string | null;
  created_at: string;
}

export interface CanvasRecord {
  id: string;
  title: string;
  /** Every change names the one that it was made against. */
  revision: number;
  viewport?: CanvasViewport | null;
  last_selected_node_id?: string | null;
  cover_node_id?: string | null;
  /** Points that this canvas has cost so far. */
  total_consumed_credits?: number | string | null;
}

export interface CanvasDocument {
  workspace: CanvasRecord;
  nodes: CanvasNode[];
  edges: CanvasEdge[];
}

export interface CanvasGroup {
  id: string;
  title: string;
  node_ids: string[];
}

export const runStatuses = ['pending', 'running', 'succeeded', 'failed', 'cancelled'] as const;

export interface CanvasRun {
  run_id: string;
  node_id: string;
  canvas_id?: string;
  status: (typeof runStatuses)[number];
  /** "derivative": the service processes a video. */
  run_kind?: string;
  error_message?: string | null;
  result?: Fields | null;
}

export const canvasNodeDefaultSize: Size = { width: 320, height: 220 };

const localNodePrefix = 'optimistic-node:';
const localEdgePrefix = 'optimistic-edge:';

export const localNodeId = (operationId: string) => localNodePrefix + operationId;

/** The line of a card that the service doesn't know yet. */
export const localEdgeId = (nodeId: string) => localEdgePrefix + nodeId.slice(localNodePrefix.length);

/** The service doesn't know the card yet. */
export const isLocalNode = (id: string) => id.startsWith(localNodePrefix);

export const isLocalEdge = (id: string) => id.startsWith(localEdgePrefix);
