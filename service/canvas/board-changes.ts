/*
 * Registers the changes that a client can make to the cards, edges and groups of a board. Each
 * handler gets the live canvas row, changes it in place and returns the reply; the caller supplies
 * the change function that binds handlers to methods and paths. Cards and groups are looked up
 * through nodeOf and groupOf, which refuse with 404 by throwing, so a handler that looks things up
 * before it writes leaves the board as it was when an id is unknown.
 */
import type { CanvasEdge, CanvasGroup, CanvasNode } from '../../pages/canvas/document/canvas-records.ts';
import { type Ctx, refuse, text } from '../app.ts';
import type { ServiceState } from '../state.ts';
import type { CanvasRow } from './canvas-rows.ts';

export type Body = Record<string, unknown>;

/** Registers one kind of change of a board. What `make` gives is the reply. */
export type Change = (method: string, path: string, make: (canvas: CanvasRow, body: Body, c: Ctx) => unknown) => void;

export function cardChanges(change: Change, state: ServiceState): void {
  change('PATCH', 'snapshot', (canvas, { viewport, last_selected_node_id: selected, nodes = [] }) => {
    // All cards are looked up, and the selected one too, before the first write. One unknown id
    // therefore refuses the whole snapshot instead of moving half of the cards.
    const places = (nodes as Body[]).map((place) => ({ place, node: nodeOf(canvas, place.id) }));
    // A missing selection leaves the old one, while null clears it.
    if (selected !== undefined) canvas.selectedId = selected === null ? null : nodeOf(canvas, selected).id;
    if (viewport) canvas.viewport = viewport as CanvasRow['viewport'];
    for (const { place, node } of places) Object.assign(node, placeOf(place), { z_index: place.z_index });
  });

  change('POST', 'nodes', (canvas, body) => {
    const { node_type: type } = body;
    if (type !== 'markdown' && type !== 'image' && type !== 'video') refuse(422, '节点类型不正确');
    const fields = { type, title: text(body.title), editor_state: body.editor_state ?? {}, ...placeOf(body) };
    return addNode(canvas, fields as Partial<CanvasNode>);
  });

  change('POST', 'nodes/duplicate', (canvas, body) => {
    const source = nodeOf(canvas, body.source_node_id);
    const position = { x: Number(body.position_x), y: Number(body.position_y) };
    // The clone shares no payload with its source, so later edits of one card do not reach the
    // other.
    return addNode(canvas, { ...copyOfNode(source), title: `${source.title} 副本`, position });
  });

  change('PATCH', 'nodes/:node', (canvas, body, c) => {
    const node = nodeOf(canvas, c.req.param('node'));
    const { title, editor_state, current_payload } = body;
    // Only a new payload raises the version, say from 3 to 4; a changed title or editor state
    // leaves it.
    if (current_payload) node.current_version += 1;
    Object.assign(node, {
      ...(title !== undefined && { title }),
      ...(editor_state !== undefined && { editor_state }),
      ...(current_payload !== undefined && { current_payload }),
      updated_at: state.clock.iso(),
    });
    return node;
  });

  change('DELETE', 'nodes/:node', (canvas, _body, c) => {
    const { id } = nodeOf(canvas, c.req.param('node'));
    canvas.nodes = canvas.nodes.filter((node) => node.id !== id);
    // Edges at either end of the card go with it, so none is left pointing at a card that is gone.
    canvas.edges = canvas.edges.filter((edge) => edge.source_node_id !== id && edge.target_node_id !== id);
    if (canvas.selectedId === id) canvas.selectedId = null;
    if (canvas.coverId === id) canvas.coverId = null;
    return { deleted: true };
  });

  change('POST', 'edges', (canvas, body) => {
    const edge: CanvasEdge = {
      id: state.id('edge_'),
      source_node_id: nodeOf(canvas, body.source_node_id).id,
      target_node_id: nodeOf(canvas, body.target_node_id).id,
      source_handle: null,
      target_handle: null,
      edge_type: body.edge_type as CanvasEdge['edge_type'],
      label: null,
      created_at: state.clock.iso(),
    };
    canvas.edges.push(edge);
    return edge;
  });

  change('DELETE', 'edges/:edge', (canvas, _body, c) => {
    const place = canvas.edges.findIndex(({ id }) => id === c.req.param('edge'));
    // Must come before the splice: an index of -1 would remove the last edge.
    if (place < 0) refuse(404, '连线不存在');
    canvas.edges.splice(place, 1);
    return { deleted: true };
  });

  function addNode(canvas: CanvasRow, fields: Partial<CanvasNode>): CanvasNode {
    const now = state.clock.iso();
    // The new card lies on top: with z_index 1 and 5 on the board it gets 6, and on an empty board
    // the 0 makes it 1. The given fields follow the defaults and so replace them, but id and times
    // come last. A duplicate thus keeps its source's z_index and version and still gets an id of
    // its own.
    const node = {
      z_index: Math.max(0, ...canvas.nodes.map(({ z_index }) => z_index)) + 1,
      status: 'idle',
      current_version: 1,
      current_payload: {},
      last_output_payload: null,
      last_run_error: null,
      last_run_failure_context: null,
      active_run: null,
      card_role: 'source',
      input_slot: null,
      ...fields,
      id: state.id('node_'),
      created_at: now,
      updated_at: now,
    } as CanvasNode;
    canvas.nodes.push(node);
    return node;
  }
}

export function groupChanges(change: Change, state: ServiceState): void {
  change('POST', 'groups', (canvas, { title, node_ids, bbox }) => {
    const group = { id: state.id('group_'), title, node_ids, bbox } as CanvasGroup;
    // Called only for its refusal: a group that names an unknown card is never stored.
    for (const id of group.node_ids) nodeOf(canvas, id);
    canvas.groups.push(group);
    return { group };
  });

  change('PATCH', 'groups/:group', (canvas, { title }, c) => {
    const group = groupOf(canvas, c);
    group.title = text(title);
    return { group };
  });

  change('DELETE', 'groups/:group', (canvas, _body, c) => {
    // groupOf refuses an unknown group first, so indexOf cannot give -1 here, which would make
    // splice remove the last group.
    canvas.groups.splice(canvas.groups.indexOf(groupOf(canvas, c)), 1);
    return { deleted: true };
  });
}

/** The run stays with the card that was copied. */
export const copyOfNode = (node: CanvasNode): CanvasNode => ({
  ...structuredClone(node),
  status: node.active_run ? 'ready' : node.status,
  active_run: null,
});

/**
 * Gives the card itself, not a copy, so callers change the board through it.
 */
export const nodeOf = ({ nodes }: CanvasRow, id: unknown): CanvasNode =>
  nodes.find((node) => node.id === id) ?? refuse(404, '节点不存在');

const groupOf = ({ groups }: CanvasRow, c: Ctx): CanvasGroup =>
  groups.find(({ id }) => id === c.req.param('group')) ?? refuse(404, '分组不存在');

/**
 * Turns the flat fields of a request into the nested position and size of a card.
 */
const placeOf = (body: Body) => ({
  position: { x: Number(body.position_x), y: Number(body.position_y) },
  size: { width: Number(body.width), height: Number(body.height) },
});
