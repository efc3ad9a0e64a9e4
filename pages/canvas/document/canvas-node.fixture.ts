/*
 * Builds a complete idle card for tests, with fixed dates that keep results repeatable.
 */
import { type CanvasNode, canvasNodeDefaultSize } from './canvas-records.ts';

/**
 * Given fields replace defaults whole: a position needs both x and y.
 */
export const canvasNode = (fields: Partial<CanvasNode> = {}): CanvasNode => ({
  id: 'node',
  type: 'markdown',
  title: '卡片',
  position: { x: 0, y: 0 },
  size: canvasNodeDefaultSize,
  z_index: 1,
  status: 'idle',
  current_version: 1,
  current_payload: {},
  editor_state: {},
  last_output_payload: null,
  last_run_error: null,
  last_run_failure_context: null,
  active_run: null,
  card_role: 'source',
  input_slot: null,
  created_at: '2026-01-01T00:00:00Z',
  updated_at: '2026-01-01T00:00:00Z',
  ...fields,
});
