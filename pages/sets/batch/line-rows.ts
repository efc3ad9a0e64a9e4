/*
 * Works out the rows of the batch table from the order, the started lines and the stored tasks.
 * Started lines come first, then the latest stored batch, then a plan of what the order would
 * make. In the first two cases the state of a row is read from its task record; planned rows only
 * wait. All of it is computed afresh from the arguments, and nothing is stored here.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { storedBatchTasksFromLatestGroup } from '../../core/tasks/store/batch-rows.ts';
import { taskCardState } from '../../tasks/cards/card-state.ts';
import type { BadgeState } from '../../ui/index.ts';
import { batchLabel, materialsOfProduct, materialWord, productKey, productName, twoDigits } from './batch-lines.ts';
import type { BatchOrder, TableLine } from './batch-work.ts';
import { scriptMark, scriptName, shownScripts, videoLines } from './video-lines.ts';

interface LineState {
  badge: BadgeState;
  status: string;
  /** Only while somebody works on it. */
  progress?: number;
  /** Why there are no results, or not all of them. */
  failure?: string;
}

/**
 * The line says what is made, the state how far it has come.
 */
export type BatchTaskRow = TableLine & LineState;

/**
 * What the table shows: the lines that the page has started, else the last batch, else what a press would make. A film that
 * the list has dropped was made all the same, as long as its script is on the page.
 */
export function batchRows(
  businessMode: BusinessMode,
  order: BatchOrder,
  started: readonly TableLine[],
  tasks: readonly StoredGenerationTask[],
  dropped: readonly StoredGenerationTask[] = [],
): BatchTaskRow[] {
  if (started.length > 0) {
    // Where an id stands in both lists, the entry from tasks wins, because a Map keeps the last
    // value set for a key.
    const records = new Map([...dropped, ...tasks].map((task) => [task.id, task]));
    return started.map((line) => ({ ...line, ...stateOfLine(records.get(line.id)) }));
  }
  const label = batchLabel(order.taskType, businessMode);
  // With product pictures on the page the seller is preparing something new, so the last batch no
  // longer shows.
  const isPreparing = order.materials.productFiles.length > 0;
  const { videoScripts, videoTaskCount } = order.settings;
  const scripts = shownScripts(videoScripts, videoTaskCount).map(scriptMark);
  // Compares the mark kept in the record with the marks of the scripts now shown; this decides
  // which dropped films still count.
  const hasScript = ({ details }: StoredGenerationTask) => scripts.includes(details?.videoScript ?? '');
  const last = isPreparing ? [] : storedBatchTasksFromLatestGroup(businessMode, label, [...tasks], dropped, hasScript);
  return last.length > 0 ? last.map(rowOfTask) : plannedRows(order);
}

const rowOfTask = (task: StoredGenerationTask): BatchTaskRow => ({ ...lineOfTask(task), ...stateOfLine(task) });

/** Its pictures aren't at hand any more. */
export function lineOfTask({ id, title, taskId, message = '', details }: StoredGenerationTask): TableLine {
  // The first name that isn't empty is taken: line, title, task id, then record id. The rule
  // differs: an empty one is kept, and only a missing one gives way to the message.
  return { id, name: details?.线路 || title || taskId || id, ruleText: details?.规则 ?? message };
}

const waiting = (status: string): LineState => ({ badge: 'idle', status });

function stateOfLine(task: StoredGenerationTask | undefined): LineState {
  // A started line may have no record yet, and then it waits to be created.
  if (!task) return waiting('等待创建');
  const { completed, failed, badge, statusText, failureText: failure } = taskCardState(task);
  // The service never had it, so nothing was generated that could have failed.
  if (failed) return { badge, status: (!task.taskId && task.status) || statusText, failure };
  // Failure is tested before completion, so a task marked as both shows its failure.
  if (completed) return { badge, status: `已保存 ${task.outputCount} 个结果` };
  const status = task.status === '上传素材' ? '上传中' : statusText;
  // Without the running badge no progress is given, even if the record holds a number.
  if (badge !== 'run') return { badge, status };
  // Kept between 0 and 100: 130 becomes 100, -5 becomes 0, and a text that isn't a number counts
  // as 0.
  return { badge, status, progress: Math.min(Math.max(Number(task.progress) || 0, 0), 100) };
}

function plannedRows({ taskType, settings, materials, templates, orderedPictures }: BatchOrder): BatchTaskRow[] {
  if (taskType === 'video') {
    const scripts = shownScripts(settings.videoScripts, settings.videoTaskCount);
    const lines = videoLines(scripts, materials.productFiles, orderedPictures);
    // There is a row for each shown script, even without a picture. The picture is looked up by
    // the line's name, not by its place in the list.
    return scripts.map((script, index) => {
      const name = scriptName(index);
      const picture = lines.find((line) => line.name === name)?.file;
      return {
        ...{ id: name, name },
        ...(picture && { productFile: picture }),
        ruleText: script.trim() ? '已填写脚本' : '视频脚本文案',
        ...waiting(script.trim() ? '等待创建' : '待填写脚本'),
      };
    });
  }
  const ruleText = templates.length > 0 ? `已选模板 ${templates.length} 个` : '内置规则';
  if (materials.productFiles.length > 0) {
    // Each product gets one row here, however many templates are ticked; their number stands in
    // the rule text.
    return materials.productFiles.map((productFile, index) => ({
      id: productKey(productFile, index),
      name: productName(productFile, index),
      ...{ ruleText, productFile },
      ...materialsOfProduct(materials, settings.matchMode, index),
      ...waiting('等待创建'),
    }));
  }
  // With no product there are three sample rows, whose names serve as their ids.
  return [1, 2, 3].map((place) => {
    const name = `${materialWord(taskType)} ${twoDigits(place)}`;
    return { id: name, name, ruleText, ...waiting('等待导入') };
  });
}
