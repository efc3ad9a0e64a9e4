/*
 * Chooses the name shown for a video model: its slot's label, then a fixed name by id, then its
 * own name, then a general one.
 */
import { capabilityModelId } from './model-ids.ts';
import type { VideoCapability } from './read-record.ts';
import { videoTierLabel, videoTierOptionOf } from './tiers.ts';

const unnamedModel = '视频模型';

const knownVideoModelLabels = new Map([
  ['video_omni', 'OMNI'],
  ['video_google_omni', 'OMNI'],
  ['video_grok_imagine', 'GROK 视频'],
  ['veo3.1-fast', 'VEO3.1 Fast'],
]);

export function videoCapabilityLabel(capability: VideoCapability | null | undefined): string {
  if (!capability) return '';
  const tierOption = videoTierOptionOf(capability);
  // A slot without a label goes straight to the general name.
  if (tierOption) return tierOption.label || unnamedModel;
  return knownVideoModelLabels.get(capabilityModelId(capability)) ?? (videoTierLabel(capability) || unnamedModel);
}
