import type { OutfitPoseGroups } from '../allocate-pairs.ts';
import type { OutfitSettings } from '../outfit-task.ts';
import type { OutfitPair } from '../pairs.ts';
import type { Material } from '../workspace/materials.ts';

export type MaterialKind = 'garment' | 'model';

/** Its id is its kind, a colon and the id of the asset: the same picture may be a piece of clothing and a model. */
export type OutfitMaterial = Material;

/** What the seller has arranged for a batch. */
export interface OutfitForm {
  garments: readonly OutfitMaterial[];
  models: readonly OutfitMaterial[];
  /** The pictures to be made. */
  pairs: readonly OutfitPair[];
  /** By piece: how many pictures it gets. */
  quantities: Readonly<Record<string, number>>;
  avoidDuplicatePoses: boolean;
  poseGroups: OutfitPoseGroups;
  /** The pairs are older than the counts. */
  allocationDirty: boolean;
  /** While they are: what they were found for, in few characters, and how. */
  allocated?: (Pick<OutfitForm, 'allocationMode' | 'allocationWarnings'> & { basis: string }) | undefined;
  /** `auto`: pairs follow from the counts. `manual`: they were set one by one, and the counts follow. */
  allocationMode: 'auto' | 'manual';
  /** What was made with this allocation isn't made again. */
  allocationBatchId: string;
  /** What was made, in short notes (`pair-states.ts`), the newest last. The tasks don't stay that long. */
  made: readonly string[];
  allocationWarnings: readonly string[];
  settings: OutfitSettings;
}

const outfitDefaultSettings: OutfitSettings = {
  model: 'image_gpt_2_5',
  resolution: '1K',
  ratio: '3:4',
  requirements: '',
};

export const firstOutfitForm: OutfitForm = {
  garments: [],
  models: [],
  pairs: [],
  quantities: {},
  avoidDuplicatePoses: false,
  poseGroups: {},
  allocationDirty: false,
  allocationMode: 'auto',
  allocationBatchId: '',
  made: [],
  allocationWarnings: [],
  settings: outfitDefaultSettings,
};

export const totalOf = ({ garments, quantities }: OutfitForm): number =>
  garments.reduce((sum, { id }) => sum + (quantities[id] ?? 0), 0);
