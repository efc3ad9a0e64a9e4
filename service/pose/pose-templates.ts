import { createHash } from 'node:crypto';

type Row = readonly [sample: string, name: string, family: string, view?: string];

const rows: readonly Row[] = [
  ['stand', '自然站姿', 'stand'],
  ['hips', '双手叉腰', 'hands_on_hips'],
  ['walk', '迈步行走', 'walk'],
  ['contra', '重心侧移', 'stand'],
  ['crossed', '双手抱臂', 'crossed_arms'],
  ['pocket', '双手插兜', 'hand_in_pocket'],
  ['hair', '单手抚发', 'hand_to_hair'],
  ['sit', '侧身坐姿', 'sit'],
  ['lookback', '转身回眸', 'lookback'],
  ['bag', '单手持包', 'holding_bag'],
  ['squat', '轻盈半蹲', 'squat'],
  ['lean', '倚靠立柱', 'lean'],
  ['jump', '跃动抬手', 'jump'],
  ['stretch', '向上伸展', 'stretch'],
  ['kneel', '单膝跪姿', 'kneel'],
  ['hip1', '单手叉腰', 'hands_on_hips'],
  ['walk2', '侧向行走', 'walk'],
  ['sitlean', '后仰坐姿', 'sit'],
  ['side', '左侧站姿', 'stand', 'left'],
  ['sideR', '右侧站姿', 'stand', 'right'],
  ['back', '背面站姿', 'stand', 'back'],
];

const subjects = ['woman', 'man', 'woman', 'child'];

/** The poses of the library. `sample` is the drawing that shows it. */
export const poseTemplates = rows.map(([sample, name, family, view = 'front'], index) => ({
  templateId: `tpl_${sample}`,
  sample: `${sample}.jpg`,
  file: `${createHash('md5').update(sample).digest('hex')}.webp`,
  name,
  family,
  view,
  subject: subjects[index % subjects.length],
}));
