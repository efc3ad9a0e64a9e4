import type {
  CanvasEdge,
  CanvasGroup,
  CanvasNode,
  CanvasViewport,
} from '../../pages/canvas/document/canvas-records.ts';

/** A run of a card. What it makes is one of the service's generation tasks. */
export interface RunRow {
  taskId: string;
  nodeId: string;
  /** The card shows it. The service may take its time before it takes a run on. */
  isShown: boolean;
  /** Its end stands on the card. */
  isOver: boolean;
}

export interface CanvasRow {
  id: string;
  accountId: number;
  title: string;
  revision: number;
  viewport: CanvasViewport;
  selectedId: string | null;
  coverId: string | null;
  updatedAt: string;
  nodes: CanvasNode[];
  edges: CanvasEdge[];
  groups: CanvasGroup[];
  runs: RunRow[];
  /** What was answered to each operation: whoever asks again gets the same. */
  answers: Record<string, unknown>;
}
