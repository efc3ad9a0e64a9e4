import type { BusinessMode } from '../../core/base/business-mode.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import type { OutfitParameters } from '../outfit-models.ts';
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
}

/** The model in a piece of clothing, in any pose. */
export const orderedPicture = (
  market: BusinessMode,
  { prompt, ratio }: PoseGenerationSettings,
  modelId: string | undefined,
  garmentId: string,
): string => thingKey('pose_generation', market, [modelId, garmentId], prompt, ratio);

const poseGenerationDefaultSettings: PoseGenerationSettings = {
  model: 'image_gpt_2_5',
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
};
