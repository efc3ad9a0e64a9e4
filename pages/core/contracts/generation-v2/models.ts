export type GenerationV2Model = 'image_gpt_2_5' | 'video_minimax_h3';

export function isGenerationV2Model(value: unknown): value is GenerationV2Model {
  return value === 'image_gpt_2_5' || value === 'video_minimax_h3';
}
