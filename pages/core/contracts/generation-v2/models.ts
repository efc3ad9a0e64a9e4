export type GenerationV2Model = 'image_gpt_2_5' | 'video_minimax_h3';

export function isGenerationV2Model(value: unknown): value is GenerationV2Model {
  return value === 'image_gpt_2_5' || value === 'video_minimax_h3';
}

/** Whether pictures of the model are ordered on the newer road. Those of all others take the older one, as films do. */
export const isOnNewerRoad = (model: unknown): boolean => model === 'image_gpt_2_5';
