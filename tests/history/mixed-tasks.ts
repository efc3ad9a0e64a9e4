/*
 * Makes sample tasks for the history page from two sources: those stored on the computer and those
 * listed by the service. Both builders count back from the present, so the times differ from run
 * to run while the order stays the same. The local ones come newest first, the listed ones oldest
 * first.
 */
import type { StoredGenerationTask } from '../../pages/core/base/stored-generation-task.ts';
import type { GenerationTask } from '../../service/records.ts';

type Changes = Partial<StoredGenerationTask>;

/**
 * `saved` and `quoted` are spread into several tasks below; a field written after the spread
 * replaces theirs, as `status` does for the partly failed one.
 */
const saved: Changes = { status: '已完成', chargedPoints: '1', message: '已自动保存 1 张图片' };
const quoted: Changes = { generationRoute: 'v2', generationSubmissionState: 'unconfirmed', estimatedPoints: '1.5' };

/** A morning's work in all its states, the newest first. */
const morning: Changes[] = [
  { title: '红帆布鞋', status: '生成中', taskId: 'task_7d2c4be19c', message: '正在生成高清大图，请保持软件开启 78%' },
  { title: '墨绿保温杯', status: '上传素材', message: '正在上传素材' },
  { title: '纸艺背景台灯', status: '等待恢复', taskId: 'task_44c0ffee11', message: '正在恢复连接' },
  { title: '奶油色香薰蜡烛', ...quoted, generationSubmissionState: 'quote_changed', status: '报价变化' },
  { title: '手作陶碗三件套', ...saved, taskId: 'task_19d3a07f3d' },
  { title: '云朵台灯', status: '生成失败', chargedPoints: '0', message: '内容安全审核未通过，请调整素材或描述后重试' },
  { title: '陶瓷水壶两件装', ...saved, status: '保存部分失败', message: '目录没有写入权限，请重新选择目录' },
  { title: '小羊皮手提包', ...quoted, status: '已放弃报价' },
];

export function localTasks(): StoredGenerationTask[] {
  return morning.map((changes, index) => {
    // Tasks lie ten minutes apart: index 0 is now, index 3 half an hour ago. The changes come last
    // in the object, so they win over the common values.
    const time = new Date(Date.now() - index * 600_000).toISOString();
    return {
      id: `domestic-multi-image-${index}`,
      storageAccountScope: 'actor-1001',
      businessMode: 'domestic',
      page: 'multi_image',
      workspace: '图片生成',
      outputCount: '1',
      operator: '演示店铺',
      selectedClientModel: 'image_gpt',
      outputDir: 'D:\\素材\\Pelorin\\domestic\\multi_image',
      createdAt: time,
      updatedAt: time,
      ...changes,
    };
  });
}

/** What the service remembers of the days before. */
export function listedTasks(count: number): GenerationTask[] {
  const workspaces = ['poster', 'white_bg', 'detail', 'product_main', 'buyer_show'];
  return Array.from({ length: count }, (_, index) => {
    // The last task is one hour old and the first `count` hours: with a count of 3 they are 3, 2
    // and 1 hours old. Remainders spread the variety: every fourth task from index 0 belongs to
    // account 1002, every sixth has failed, and the workspaces repeat after five.
    const createdAt = Date.now() - (count - index) * 3_600_000;
    return {
      id: `task_${index}`,
      route: 'legacy',
      clientRequestId: `request-${index}`,
      accountId: index % 4 ? 1001 : 1002,
      model: 'image_gpt',
      workspace: workspaces[index % workspaces.length] ?? '',
      businessMode: 'domestic',
      body: {},
      outputs: [{ width: 1024, height: 1024, rows: 1, cols: 1 }],
      points: 100,
      createdAt,
      decidedAt: createdAt,
      readyAt: createdAt,
      outcome: index % 6 ? 'complete' : 'failed',
    };
  });
}
