export type GenerationV2Model = 'image_gpt_2_5' | 'video_minimax_h3';

/** Whether its pictures or films are ordered on the newer road. All other models take the older one. */
export function isOnNewerRoad(model: unknown): model is GenerationV2Model {
  return model === 'image_gpt_2_5' || model === 'video_minimax_h3';
}
