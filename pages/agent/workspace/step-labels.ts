/**
 * Turns the names of tools and the states of steps and turns into words for the seller. Steps and
 * turns share one table and differ only in what an unknown state becomes: 正在处理 for a step, 正在回复
 * for a turn.
 */
const agentToolLabels = new Map([
  ['asset_search', '查找素材'],
  ['image_generate', '生成图片'],
  ['video_generate', '生成视频'],
  ['video_trim', '裁剪视频'],
  ['outfit_prepare', '准备换装配对'],
  ['outfit_generate', '换装生成'],
  ['canvas_create_node', '放入画布'],
]);

const agentStepStatusLabels = new Map([
  ['running', '正在处理'],
  ['queued', '等待上一轮完成'],
  ['done', '已完成'],
  ['succeeded', '已完成'],
  ['failed', '未完成'],
  ['awaiting_local', '等待本地执行'],
  ['awaiting_upstream', '生成处理中'],
  ['stopped', '已停止后续步骤'],
  ['max_rounds', '已达到执行上限'],
]);

export const toolLabel = (name: string): string => agentToolLabels.get(name) ?? '创作步骤';
export const stepLabel = (status: string): string => agentStepStatusLabels.get(status) ?? '正在处理';
export const turnLabel = (status: string): string => agentStepStatusLabels.get(status) ?? '正在回复';
