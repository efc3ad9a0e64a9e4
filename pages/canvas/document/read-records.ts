/*
 * Turns replies of unknown shape into records that the page can draw. Small readers each check one
 * value and give a fallback of the right kind, and the readers for nodes, groups and documents are
 * built from them. A node that can't be read comes back as undefined: the document reader drops it
 * from its list, while madeCanvasNode throws, since its caller needs that very card.
 */
import { type Fields, isRecord } from '../../core/base/read-first.ts';
import { idText, recordOrEmpty } from '../../core/base/reply-readers.ts';
import {
  type CanvasDocument,
  type CanvasEdge,
  type CanvasGroup,
  type CanvasNode,
  type CanvasRecord,
  canvasNodeDefaultSize,
  canvasNodeTypes,
} from './canvas-records.ts';

/**
 * The service's records as the page can draw them: one odd record would take the whole window down. A field of the wrong
 * kind counts as missing.
 */

const isNumber = (value: unknown): value is number => Number.isFinite(value);
/**
 * Number.isFinite converts nothing, so '12', null and NaN all become 0.
 */
const numberOrZero = (value: unknown) => (isNumber(value) ? value : 0);
const textOr = <Other>(value: unknown, other: Other) => (typeof value === 'string' ? value : other);
const recordOrNull = (value: unknown): Fields | null => (isRecord(value) ? value : null);
/**
 * One bad number fails the whole object, so a position is never half read and half made up.
 */
const hasNumbers = <Name extends string>(value: unknown, ...names: Name[]): value is Record<Name, number> =>
  isRecord(value) && names.every((name) => isNumber(value[name]));

/** None for a card without an id, or of a type that the page doesn't know. */
export function readCanvasNode(record: unknown): CanvasNode | undefined {
  const fields = recordOrEmpty(record);
  const id = idText(fields.id);
  // Taking the entry from the known list, not the field itself, gives the value its narrow type
  // without a cast.
  const type = canvasNodeTypes.find((known) => known === fields.type);
  if (!id || !type) return undefined;
  const { position, size } = fields;
  // Place and size are judged apart, so a card with a bad size still keeps its good position.
  const isPlaced = hasNumbers(position, 'x', 'y');
  const isSized = hasNumbers(size, 'width', 'height');
  // isPlaceUnknown appears as soon as position, size or z_index had to be made up: a null z_index
  // gives 0 and the flag. For a card with all three sound the key is absent, not false.
  return {
    id,
    type,
    title: textOr(fields.title, ''),
    position: isPlaced ? position : { x: 0, y: 0 },
    size: isSized ? size : canvasNodeDefaultSize,
    z_index: numberOrZero(fields.z_index),
    ...(!(isPlaced && isSized && isNumber(fields.z_index)) && { isPlaceUnknown: true }),
    status: textOr(fields.status, ''),
    current_version: numberOrZero(fields.current_version),
    current_payload: recordOrNull(fields.current_payload),
    editor_state: recordOrNull(fields.editor_state),
    last_output_payload: recordOrNull(fields.last_output_payload),
    last_run_error: textOr(fields.last_run_error, null),
    last_run_failure_context: recordOrNull(fields.last_run_failure_context),
    active_run: idText(fields.active_run) || null,
    card_role: textOr(fields.card_role, ''),
    input_slot: fields.input_slot,
    created_at: textOr(fields.created_at, ''),
    updated_at: textOr(fields.updated_at, ''),
  };
}

/** The same for a card that was asked for. */
export function madeCanvasNode(reply: unknown): CanvasNode {
  const node = readCanvasNode(reply);
  if (!node) throw new Error('invalid_canvas_node');
  return node;
}

/**
 * All three ids must be strings; numbers aren't converted here, as idText does for a card's
 * active_run.
 */
const isEdge = (record: unknown): record is CanvasEdge =>
  isRecord(record) && [record.id, record.source_node_id, record.target_node_id].every((id) => typeof id === 'string');

export function readCanvasRecord(record: CanvasRecord): CanvasRecord {
  const { title, viewport } = record;
  // A zoom of 0 or less counts as no view at all, and null then stands for the whole viewport.
  const isView = hasNumbers(viewport, 'x', 'y', 'zoom') && viewport.zoom > 0;
  return { ...record, title: textOr(title, ''), viewport: isView ? viewport : null };
}

export function readCanvasDocument(reply: unknown): CanvasDocument {
  const { workspace, nodes, edges } = reply as CanvasDocument;
  return {
    workspace: readCanvasRecord(workspace),
    nodes: nodes.flatMap((node) => readCanvasNode(node) ?? []),
    edges: edges.filter(isEdge),
  };
}

/** None for a group without an id. */
export function readCanvasGroup(record: unknown): CanvasGroup | undefined {
  const { id, title, node_ids: ids } = recordOrEmpty(record);
  if (!idText(id)) return undefined;
  return {
    id: idText(id),
    title: textOr(title, ''),
    node_ids: Array.isArray(ids) ? ids.filter((member) => typeof member === 'string') : [],
  };
}
