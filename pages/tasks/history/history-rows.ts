/*
 * Turns local tasks and service items into the text rows of the history table. historyEntries
 * joins both lists under stable keys, local ones first, without looking at the market. historyRows
 * then takes the entries one by one, lets the builder for their source make the cells, and drops
 * those that the builder filters out. Both builders have to fill the cells in the order of
 * historyHeads.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { historyItemsFromPayload } from '../../core/base/reply-lists.ts';
import { recordText } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { taskStatusFromRecord } from '../../core/base/task-replies.ts';
import { isAt } from '../../core/base/task-states.ts';
import { storedTaskCost, taskPointDisplay } from '../../core/tasks/cost-labels.ts';
import { pageFacts } from '../../core/tasks/page-facts.ts';
import {
  publicImageTaskStatus,
  publicQuoteStatus,
  publicTaskCode,
  publicTaskStatus,
} from '../../core/tasks/public-texts.ts';
import {
  isVideoWorkspace,
  localHistoryWorkspaceLabel,
  serverChargedPoints,
  serverHistoryWorkspaceLabel,
  serverItemMode,
} from './server-items.ts';

/** The texts of a row in the order of these heads. */
export const historyHeads = [
  '任务名称',
  '工作区',
  '输出张数',
  '操作人',
  '消耗点数',
  '状态',
  '输出目录',
  '任务日志',
] as const;

/**
 * Nothing but position ties a cell to its head, and the type checks neither count nor order: a new
 * head needs a cell at the same place in both builders.
 */
type HistoryCells = readonly string[];

/** Tasks that this computer knows and those that the service lists stand side by side: what both know shows twice. */
export type HistoryEntry = { key: string } & (
  | { source: 'local'; task: StoredGenerationTask }
  | { source: 'server'; item: Fields }
);

/**
 * The entry stays beside its texts, so that a row can be handed on wherever a HistoryEntry is
 * wanted.
 */
export type HistoryRow = HistoryEntry & { cells: HistoryCells };

/**
 * Replaces every occurrence and keeps the rest: 主图/商详设计 红鞋 becomes 商品套图 红鞋.
 */
function historyTitleText(title: string): string {
  return title.replace(/电商套图设计器|主图\/商详设计/g, '商品套图');
}

/**
 * publicQuoteStatus hands back a status it has no wording for, so a difference means there is one.
 */
const hasPublicWording = (status: string) => publicQuoteStatus(status) !== status;

export function serverHistoryRows(reply: unknown, businessMode: BusinessMode, defaultOperator: string): HistoryCells[] {
  // An item without a market passes for either one, as serverItemMode gives '' for it.
  return historyItemsFromPayload(reply)
    .filter((item) => [businessMode, ''].includes(serverItemMode(item)))
    .map((item) => {
      const code = publicTaskCode(recordText(item, ['task_id', 'taskId', 'id']));
      const workspace = recordText(item, ['workspace', 'workspace_name', 'workspaceName'], '生成任务');
      // Judged by the workspace text, as the item has no page; it decides the wording of the
      // status, how points are read and what the log says.
      const isVideo = isVideoWorkspace(workspace);
      const status = taskStatusFromRecord(item);
      const shownStatus = isVideo ? publicTaskStatus(status) : publicImageTaskStatus(status);
      const charged = serverChargedPoints(item, isVideo);
      const estimated = recordText(item, ['estimated_points', 'estimatedPoints'], '0');
      // For such a status the log repeats the public wording instead of the service's raw message:
      // 报价变化 with "quote changed" shows 价格已更新 in both cells.
      const saysStatus = !isVideo && hasPublicWording(status);
      // The title falls back from its own text to the short code and then to a fixed word; the log
      // does the same but ends in a dash.
      return [
        historyTitleText(recordText(item, ['task_name', 'taskName', 'name', 'title'])) || code || '生成任务',
        serverHistoryWorkspaceLabel(item, workspace, businessMode),
        recordText(item, ['output_count', 'outputCount', 'count'], '1'),
        recordText(item, ['actor_user_name', 'actorUserName', 'operator'], defaultOperator),
        taskPointDisplay(status, charged, estimated, isVideo, false),
        shownStatus,
        recordText(item, ['output_dir', 'outputDir'], '-'),
        saysStatus ? shownStatus : recordText(item, ['message', 'reason', 'log']) || code || '-',
      ];
    });
}

export function localHistoryRows(tasks: readonly StoredGenerationTask[], businessMode: BusinessMode): HistoryCells[] {
  // Unlike a service item, a local task has to name exactly this market.
  return tasks
    .filter((task) => task.businessMode === businessMode)
    .map((task) => {
      // These defaults replace undefined only. An operator that is missing here stays blank, where
      // a service row would show the signed-in user.
      const { title = '', taskId, outputCount = '', operator = '', status = '', message, outputDir } = task;
      const code = publicTaskCode(taskId);
      const isVideo = pageFacts(task.page).makesFilms === true;
      // Results that are made but not yet put away show as being saved, whatever the status text
      // says.
      const shownStatus = isAt(task, 'made') ? '保存中' : (isVideo ? publicTaskStatus : publicImageTaskStatus)(status);
      return [
        historyTitleText(title || code) || '生成任务',
        localHistoryWorkspaceLabel(task),
        outputCount,
        operator,
        storedTaskCost(task),
        shownStatus,
        outputDir || '-',
        !isVideo && hasPublicWording(status) ? shownStatus : message || code || '-',
      ];
    });
}

/**
 * The prefixes keep a local id and a service id that happen to be equal from sharing a key.
 */
export function historyEntries(tasks: readonly StoredGenerationTask[], items: readonly Fields[]): HistoryEntry[] {
  return [
    ...tasks.map((task): HistoryEntry => ({ key: `local-${task.id}`, source: 'local', task })),
    // New tasks come before them, and they stay the same rows.
    ...items.map((item, position): HistoryEntry => {
      // An item without any id is keyed by its place in the list, so the third one becomes
      // server-2.
      const taskId = recordText(item, ['task_id', 'taskId', 'id'], String(position));
      return { key: `server-${taskId}`, source: 'server', item };
    }),
  ];
}

/** Entries of the other market have no row. */
export function historyRows(
  entries: readonly HistoryEntry[],
  businessMode: BusinessMode,
  defaultOperator: string,
): HistoryRow[] {
  // Each builder gets a list of one, which gives one set of cells, or none when the entry belongs
  // to the other market. The empty array then makes flatMap leave it out.
  return entries.flatMap((entry) => {
    const [cells] =
      entry.source === 'local'
        ? localHistoryRows([entry.task], businessMode)
        : serverHistoryRows([entry.item], businessMode, defaultOperator);
    return cells ? [{ ...entry, cells }] : [];
  });
}
