import type { CanvasNode } from '../document/canvas-records.ts';
import type { ConcatParams } from './concat-rules.ts';

export interface ClipRow {
  key: number;
  sourceId: string;
  start: number | null;
  end: number | null;
}

/** What is filled in for the next joined video. */
export interface ConcatForm {
  /** The key of the joined video whose clips it began with. */
  filmKey: string | null;
  rows: readonly ClipRow[];
  transition: number | null;
  /** What was said of the clips as they were is no longer true. */
  isEdited: boolean;
  /** The seller has filled it in and not ordered it yet, also when the order was refused. */
  isUnordered: boolean;
}

/** What the form begins with where nothing is joined yet. */
export const firstClips = ([first, second = first]: readonly CanvasNode[]): ConcatParams => ({
  clips: [first, second].map((node) => ({ source_node_id: node?.id ?? '' })),
});

export const concatFormOf = (
  { clips, transition_seconds }: ConcatParams,
  filmKey: string | null = null,
): ConcatForm => ({
  filmKey,
  rows: clips.map(({ source_node_id, start_seconds, end_seconds }, key) => ({
    key,
    sourceId: source_node_id,
    start: start_seconds ?? null,
    end: end_seconds ?? null,
  })),
  transition: transition_seconds ?? null,
  isEdited: false,
  isUnordered: false,
});

export const concatParamsOf = ({ rows, transition }: ConcatForm): ConcatParams => ({
  clips: rows.map(({ sourceId, start, end }) => ({
    source_node_id: sourceId,
    start_seconds: start ?? undefined,
    end_seconds: end ?? undefined,
  })),
  transition_seconds: transition ?? undefined,
});
