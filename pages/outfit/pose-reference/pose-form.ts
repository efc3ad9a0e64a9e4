import type { KnownOrders } from '../../core/tasks/last-orders.ts';
import { newerModel, type OutfitParameters } from '../outfit-models.ts';
import type { Material } from '../workspace/materials.ts';
import type { PoseMode } from './draw-poses.ts';
import type { PoseEntry } from './pose-entry.ts';

export interface PoseGenerationSettings extends OutfitParameters {
  prompt: string;
  mode: PoseMode;
  /** How many pictures drafts had before each piece got a number of its own. */
  count: number;
}

/** What the seller has arranged: one model in several pieces of clothing, in poses out of a pool. */
export interface PoseForm {
  model: Material | null;
  garments: readonly Material[];
  /** By piece: how many pictures it gets. */
  quantities: Readonly<Record<string, number>>;
  pool: readonly PoseEntry[];
  settings: PoseGenerationSettings;
  /** The last requests of each picture (`ordered-pictures.ts`). */
  orders: KnownOrders;
}

const poseGenerationDefaultSettings: PoseGenerationSettings = {
  model: newerModel,
  resolution: '1K',
  ratio: '3:4',
  prompt: '',
  mode: 'random',
  count: 1,
};

export const firstPoseForm: PoseForm = {
  model: null,
  garments: [],
  quantities: {},
  pool: [],
  settings: poseGenerationDefaultSettings,
  orders: {},
};
