import type { Fields } from '../../core/base/read-first.ts';
import type { MaterialKind } from '../materials/material.ts';

/** A video model as the form needs to know it, whichever family it is of. */
export interface VideoModel {
  id: string;
  label: string;
  /** Decides how a request is built, and by which route it goes. */
  family: 'tier' | 'omni' | 'h3';
  capability: Fields;
  /** Why it can't be used; '' when it can. */
  disabledReason: string;
  pointsPerSecond: number | null;
  /** In seconds. */
  durations: readonly number[];
  ratios: readonly string[];
  resolutions: readonly string[];
  defaults: { duration: number; ratio: string; resolution: string };
  /** How many references of each kind it takes. */
  most: Readonly<Record<MaterialKind, number>>;
  /** In place of references it may get the first and the last picture of the film. */
  takesFrames: boolean;
}
