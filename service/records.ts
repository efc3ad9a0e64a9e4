import type { AgentRecords } from './agent/agent-records.ts';
import type { CanvasRow } from './canvas/canvas-rows.ts';
import type { PoseRecords } from './pose/pose-records.ts';

/** Amounts are whole hundredths of a point, so that no sum ever drifts. */
export type Hundredths = number;

export interface Account {
  id: number;
  username: string;
  password: string;
  name: string;
  role: 'main' | 'sub';
  /** The account whose balances pay: its own id for a main account. */
  billingId: number;
  phone: string;
  image: Hundredths;
  video: Hundredths;
  permissions: string[];
  dailyLimit: Hundredths | null;
  singleTaskLimit: Hundredths | null;
  totalLimit: Hundredths | null;
  status: 'active' | 'disabled';
  deletedAt: string | null;
}

export interface Session {
  token: string;
  accountId: number;
  deviceId: string;
  /** Set when another device signed in to the account. */
  replaced: boolean;
}

/** One entry of the ledger: what the tests count. */
export interface Charge {
  clientRequestId: string;
  taskId: string;
  accountId: number;
  wallet: 'image' | 'video';
  points: Hundredths;
  at: number;
  /** Set when the service gave the points back. */
  refunded: boolean;
}

export interface Upload {
  id: string;
  accountId: number;
  name: string;
  contentType: string;
  kind: string;
  size: number;
  /** Path below the media host. */
  path: string;
}

export type Outcome = 'complete' | 'partial' | 'failed' | 'review' | 'stuck' | 'no-results' | 'expired-results';

export interface PictureSize {
  width: number;
  height: number;
}

export interface GenerationTask {
  id: string;
  route:
    | 'v2'
    | 'legacy'
    | 'motion'
    | 'video-script'
    | 'video-tool'
    | 'canvas'
    | 'presenter-script'
    | 'presenter-audio'
    | 'presenter-video';
  clientRequestId: string;
  accountId: number;
  model: string;
  workspace: string;
  businessMode: string;
  body: Record<string, unknown>;
  /** Pictures to deliver, with the pixel size and the grid of each. */
  outputs: (PictureSize & { rows: number; cols: number })[];
  /** It delivers films in place of pictures. */
  film?: true;
  points: Hundredths;
  createdAt: number;
  /** Until then the service can't say whether it takes the request. */
  decidedAt: number;
  readyAt: number;
  outcome: Outcome;
}

interface Notice {
  id: string;
  type: string;
  title: string;
  content: string;
  createdAt: string;
  readBy: number[];
  actionPage?: string;
  actionUrl?: string;
}

export interface Ticket {
  id: string;
  accountId: number;
  type: string;
  title: string;
  content: string;
  status: string;
  createdAt: string;
  latestReplyAt: string | null;
  unread: boolean;
  messages: { sender: 'user' | 'support'; content: string; attachments: string[]; createdAt: string }[];
  extra: Record<string, unknown>;
}

export interface StoredTemplateRow {
  id: string;
  accountId: number;
  revision: number;
  updatedAt: string;
  deleted: boolean;
  fields: Record<string, unknown>;
}

export interface CollectedProduct {
  id: string;
  /** As the client sent it. */
  fields: Record<string, unknown>;
}

export interface CollectedBatch {
  id: string;
  accountId: number;
  clientBatchId: string;
  createdAt: number;
  fields: Record<string, unknown>;
  products: CollectedProduct[];
}

/** The order of prompts for a set of pictures. */
export interface SetAnalysis {
  id: string;
  accountId: number;
  clientRequestId: string;
  body: Record<string, unknown>;
  readyAt: number;
  outcome: Outcome;
  fault?: AnalysisFault;
}

/** What may be wrong with an answer: it names no task, its items are out of order, or hold a template and no prompt. */
export type AnalysisFault = 'no-task' | 'misnumbered' | 'template';

export interface Records {
  /** Absent until the first order. */
  analyses?: SetAnalysis[];
  agent?: AgentRecords;
  canvases?: CanvasRow[];
  pose?: PoseRecords;
  accounts: Account[];
  sessions: Session[];
  charges: Charge[];
  uploads: Upload[];
  tasks: GenerationTask[];
  notices: Notice[];
  tickets: Ticket[];
  templates: StoredTemplateRow[];
  /** Absent until the first delivery. */
  collected?: CollectedBatch[];
  /** Requests that the service knows to have refused: their look-up says "rejected". */
  rejected: { clientRequestId: string; model: string }[];
}
