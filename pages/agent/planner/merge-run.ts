/*
 * Folds a run into its conversation: pictures become assets, one tool message reports the state,
 * and the run itself is added or replaced. Ids are derived from the run, its tasks and the place
 * of each picture, so merging the same run again updates it and adds no duplicates. The given
 * conversation is not changed; a new one is returned.
 */
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import type { AgentAsset, AgentConversation, AgentImageRun, AgentMessage } from '../conversation.ts';
import { isHttpsAddress } from '../runtime/records.ts';

const stateLabels: Record<AgentImageRun['state'], string> = {
  preparing: '准备提交',
  running: '生成中',
  completed: '已完成',
  failed: '生成未完成',
  needs_recovery: '正在恢复连接',
  saving: '结果保存中',
};

/** The conversation with a run of pictures: its results as material, and one message that says how it stands. */
export function applyAgentRun(conversation: AgentConversation, run: AgentImageRun): AgentConversation {
  const assets = [...conversation.assets];
  for (const task of run.tasks) {
    for (const { id, url } of resultsOf(task)) {
      // An asset that is already there keeps its name and its first address, even if the task now
      // lists another address at that place.
      if (assets.some((asset) => asset.id === id)) continue;
      // Counts all results of the conversation, including those added by this loop: with two
      // present, the next is 结果 3.
      const number = assets.filter(({ role }) => role === 'result').length + 1;
      const source = task.taskId ? { sourceTaskId: task.taskId } : {};
      assets.push({ id, name: `结果 ${number}`, url, kind: 'image', role: 'result', ...source });
    }
  }
  // The results are read back from the assets and not from the tasks, so the message shows the
  // names that the assets carry.
  const ids = new Set(run.tasks.flatMap((task) => resultsOf(task).map(({ id }) => id)));
  const results = assets.filter(({ id }) => ids.has(id));
  // Reusing the id and time of the earlier message lets replaceOrAdd put the new text in the same
  // place.
  const known = conversation.messages.find(({ runId }) => runId === run.id);
  const message: AgentMessage = {
    id: known?.id ?? `run-${run.id}`,
    role: 'tool',
    runId: run.id,
    content: recordText(run, results),
    assetIds: results.map(({ id }) => id),
    createdAt: known?.createdAt ?? run.createdAt,
  };
  return {
    ...conversation,
    assets,
    messages: replaceOrAdd(conversation.messages, message),
    runs: replaceOrAdd(conversation.runs, run),
  };
}

/** Not yet saved results are as good as saved ones here: the service still has them. */
function resultsOf({ id, generationOriginalResultImages: unsaved, resultImages: saved }: StoredGenerationTask) {
  // An empty first list falls through to the second. The index counts addresses before any is
  // dropped: if the first of two is not https, the other still gets the id ending in -1.
  return ((unsaved?.length ? unsaved : saved) ?? []).flatMap((url, index) =>
    isHttpsAddress(url) ? { id: `result-${id}-${index}`, url } : [],
  );
}

function recordText({ state, action, error = '' }: AgentImageRun, results: readonly AgentAsset[]): string {
  const { model, ratio, resolution, count } = action;
  const facts = `生成记录：${stateLabels[state]}。模型 ${model}，${ratio}，${resolution}，${count} 张。${error}`;
  return [facts, ...results.map(({ id, name }) => `${name}：素材编号 ${id}`)].join('\n');
}

function replaceOrAdd<Entry extends { id: string }>(list: readonly Entry[], entry: Entry): Entry[] {
  // Replacing keeps the position in the list; only an unknown id goes to the end.
  const at = list.findIndex(({ id }) => id === entry.id);
  return at < 0 ? [...list, entry] : list.with(at, entry);
}
