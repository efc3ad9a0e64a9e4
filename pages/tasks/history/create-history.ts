import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { sameText } from '../../core/tasks/image-requests/request-steps.ts';
import { isFinishedReply } from '../../core/tasks/older-requests/restore-task.ts';
import { activeBatchPollTaskIds, unlessClaimed } from '../../core/tasks/poll-claims.ts';
import { nowText } from '../../core/tasks/run-steps.ts';
import { pressedSave } from '../../core/tasks/saving/save-press.ts';
import { hasComeSince, whilePressed } from '../../core/tasks/saving/saving-turns.ts';
import { loadGenerationTasks, taskStoreChangeEvent } from '../../core/tasks/store/task-store.ts';
import { queryStoredTask } from '../../core/tasks/task-route.ts';
import { followOpenTask, isOpenTask } from './follow-open-task.ts';
import type { HistoryEntry } from './history-rows.ts';
import { type HistoryWork, resavedText, storedTask } from './history-work.ts';
import { historyTaskId } from './listed-task.ts';
import { resaveHistoryRecord } from './resave-record.ts';
import { resaveHistoryTask } from './resave-task.ts';
import { serverItemMode } from './server-items.ts';
import { createServiceList, mostOlderTasks } from './service-list.ts';

interface HistoryView {
  /** This computer's tasks for the market. */
  tasks: readonly StoredGenerationTask[];
  /** As the service lists them, as far as the seller has read. */
  items: readonly Fields[];
  hasOlder: boolean;
  loadingOlder: boolean;
  /** The seller waits for the list: it was just opened, or he asked for it. */
  loading: boolean;
  /** The service's list could not be read; the one before it stays. */
  isUnread: boolean;
  /** The row whose results are being saved; '' when none are. */
  savingKey: string;
  /** `stays`: the seller asked for what it says, so no automatic refresh takes its place. */
  message: { text: string; stays?: boolean; hasFailed?: boolean };
}

const refreshPauseMs = 15_000;

/**
 * What the history page knows and does, for one account and market. While the page exists, also hidden, unfinished tasks
 * are followed and their results saved.
 */
export function createHistory(owner: { apiClient: ApiClient; businessMode: BusinessMode; userName: string }) {
  const { apiClient, businessMode } = owner;
  const account = currentAccountScope();
  let hasEnded = false;
  let isRefreshing = false;
  let isShown = false;
  const isCurrent = () => !hasEnded && isAccountScopeCurrent(account);
  const work: HistoryWork = { ...owner, account, isCurrent };
  const loadTasks = () => loadGenerationTasks().filter((task) => task.businessMode === businessMode);
  const serviceList = createServiceList(apiClient);
  const isOfMarket = (item: Fields) => (serverItemMode(item) || 'domestic') === businessMode;

  const view = createStore<HistoryView>(() => ({
    tasks: loadTasks(),
    items: [],
    hasOlder: false,
    loadingOlder: false,
    loading: true,
    isUnread: false,
    savingKey: '',
    message: { text: '' },
  }));

  /** What is as it was isn't drawn again: this happens with every step of every task. */
  function showList<List extends 'tasks' | 'items'>(name: List, list: HistoryView[List]): void {
    if (!sameText(list, view.getState()[name])) view.setState({ [name]: list });
  }
  const readTasks = () => showList('tasks', loadTasks());

  async function refreshHistory(): Promise<void> {
    if (isRefreshing) return;
    isRefreshing = true;
    try {
      if (apiClient.accessToken) await Promise.all([readItems(), followTasks()]);
      if (isCurrent()) showRefreshed();
    } finally {
      isRefreshing = false;
    }
  }

  function showRefreshed(): void {
    const { message, isUnread } = view.getState();
    const refreshed = { text: isUnread ? '未能读取服务端记录' : `已刷新：${nowText()}` };
    view.setState({ loading: false, message: message.stays ? message : refreshed });
  }

  async function readItems(): Promise<void> {
    const isRead = await serviceList.refresh(isCurrent, isShown).then(
      () => true,
      () => false,
    );
    if (!isCurrent()) return;
    view.setState({ isUnread: !isRead });
    showItems();
  }

  function showItems(): void {
    showList('items', serviceList.items().filter(isOfMarket));
    view.setState({ hasOlder: serviceList.hasOlder() });
  }

  async function loadOlder(): Promise<void> {
    view.setState({ loadingOlder: true });
    const outcome = await serviceList.readOlder(isCurrent, isOfMarket).then(
      (found) => ({ text: olderText(found, serviceList.hasOlder()), stays: true }),
      (error) => ({ text: messageForSeller(error), stays: true, hasFailed: true }),
    );
    if (!isCurrent()) return;
    showItems();
    const { savingKey, message } = view.getState();
    view.setState({ loadingOlder: false, message: savingKey ? message : outcome });
  }

  async function followTasks(): Promise<void> {
    const taskIds = new Set(loadTasks().flatMap((task) => (isOpenTask(task) ? (task.taskId ?? '') : [])));
    for (const taskId of taskIds) {
      if (!isCurrent()) return;
      // A film may take half an hour, and a drive that has gone never ends. The others are still to be asked for.
      await new Promise<void>((go) => void unlessClaimed(taskId, () => followTask(taskId, go)).finally(go));
    }
  }

  /** Of the pictures of one order, each may have a record. */
  async function followTask(taskId: string, onSaving: () => void): Promise<void> {
    for (const { id } of loadTasks().filter((task) => task.taskId === taskId)) {
      // Whoever followed it until now may have ended it.
      const task = storedTask(id);
      // What fails stays open, and the next refresh asks again.
      if (task && isOpenTask(task)) await followOpenTask(work, task, onSaving).catch(() => undefined);
    }
  }

  /** The seller wants the files, so this waits for whoever is saving the same task. */
  async function resave(row: HistoryEntry): Promise<void> {
    view.setState({ savingKey: row.key, message: { text: '正在重新保存历史结果...', stays: true } });
    const taskId = row.source === 'local' ? row.task.taskId : historyTaskId(row.item);
    const records =
      row.source === 'local' ? [row.task] : loadGenerationTasks().filter((task) => task.taskId === taskId);
    const haveCome = () =>
      records.length > 0 && records.every((task) => hasComeSince(task, storedTask(task.id) ?? task));
    const save = async () => {
      await assertMade(records);
      return whilePressed(taskId ?? '', async () => (haveCome() ? resavedText(true) : saveRow(row)));
    };
    const message = await save().then(
      (text) => ({ text: `${text}：${nowText()}`, stays: true, hasFailed: text.includes('失败') }),
      (error) => ({ text: messageForSeller(error), stays: true, hasFailed: true }),
    );
    if (isCurrent()) view.setState({ savingKey: '', message });
  }

  /** Whoever follows a task holds it until the service has made it, which may take long, and saves it then. */
  async function assertMade(records: readonly StoredGenerationTask[]): Promise<void> {
    const followed = records.find(
      (task) => activeBatchPollTaskIds.has(task.taskId ?? '') && isAt(storedTask(task.id) ?? task, 'open', 'lost'),
    );
    const isMade = !followed || isFinishedReply(await queryStoredTask(apiClient, followed));
    refuseUnless(isMade, '任务仍在处理中，请稍后刷新历史记录');
  }

  async function saveRow(row: HistoryEntry): Promise<string> {
    refuseUnless(isCurrent(), '账号或页面已切换，请返回原页面重新保存');
    const pressed = { ...work, press: pressedSave(apiClient) };
    if (row.source === 'server') return resaveHistoryRecord(pressed, row.item);
    return resaveHistoryTask(pressed, storedTask(row.task.id) ?? row.task);
  }

  return {
    view,
    resave,
    loadOlder,
    refresh: refreshHistory,

    refreshNow(): Promise<void> {
      const { savingKey, message } = view.getState();
      view.setState({ loading: true, message: savingKey ? message : { text: '' } });
      return refreshHistory();
    },

    /** Gives the function that ends it. */
    start(): () => void {
      hasEnded = false;
      void refreshHistory();
      const timer = setInterval(refreshHistory, refreshPauseMs);
      return () => {
        hasEnded = true;
        clearInterval(timer);
      };
    },

    /** Shows every change of this computer's tasks at once, until the function that comes back is called. */
    followStore(): () => void {
      isShown = true;
      readTasks();
      window.addEventListener(taskStoreChangeEvent, readTasks);
      return () => {
        isShown = false;
        window.removeEventListener(taskStoreChangeEvent, readTasks);
      };
    },
  };
}

function olderText(found: number, hasOlder: boolean): string {
  if (found > 0) return `已加载 ${found} 条更早的记录`;
  return hasOlder ? `更早的 ${mostOlderTasks} 条任务中没有记录，可继续加载` : '没有更早的记录了';
}
