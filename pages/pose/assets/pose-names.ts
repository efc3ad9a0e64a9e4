import type { PoseTemplate } from './pose-condition.ts';

export const poseFamilyLabels = {
  all: '全部',
  stand: '站姿',
  walk: '行走',
  sit: '坐姿',
  squat: '蹲姿',
  lookback: '回眸',
  hands_on_hips: '叉腰',
  crossed_arms: '抱臂',
  hand_in_pocket: '插兜',
  hand_to_hair: '抚发',
  lean: '倚靠',
  jump: '跃动',
  stretch: '伸展',
  holding_bag: '持包',
  kneel: '跪姿',
} as const;

export const poseViewFilters = { all: '全部', front: '正面', left: '左侧', right: '右侧', back: '背面' } as const;

/** Poses that nobody has named yet are called by their place in the list. */
export function poseTemplateDisplayName({ name }: Pick<PoseTemplate, 'name'>, place: number): string {
  return name && !name.includes('待标注') ? name : `姿势 ${String(place + 1).padStart(2, '0')}`;
}
