import { type Fields, readFirstText } from '../core/base/read-first.ts';
import { chosenRatio, chosenStyle } from './choices.ts';
import { presenterErrorText } from './error-text.ts';
import type { PaidRequests } from './paid-requests.ts';
import type { PresenterBase, PresenterView } from './presenter-base.ts';
import { builtInRatios, usualStyleId } from './presenter-form.ts';
import { writtenDraft } from './script-list.ts';
import { hideTask } from './tasks/hidden-tasks.ts';
import type { TaskQueries } from './tasks/query-tasks.ts';
import {
  dropPlaceholder,
  findTaskByClientRequestId,
  listRecords,
  mergeHistoryIntoVideos,
  putVideoRecord,
  upsertAudioRecord,
  withKnownEnds,
  withoutHiddenTasks,
} from './tasks/task-lists.ts';
import {
  isReadyAudio,
  newestFirst,
  orderedAt,
  spokenTextOf,
  type TaskRecord,
  taskIdOf,
  voiceIdOf,
} from './tasks/task-record.ts';

const tasksAtOnce = 50;

const scriptKeys = ['script', 'script_text', 'scriptText', 'content'];
export const ownTaskId = (record: TaskRecord): string => readFirstText(record, ['task_id', 'taskId', 'id']);

/** What the service still has of the account's audios and videos. */
export function createVideoHistory(work: PresenterBase, requests: PaidRequests, queries: TaskQueries) {
  const { apiClient, view, show, isWanted } = work;
  /** What was ordered since has moved the others on, so some come twice, but none is left out. */
  const readUntil = { audios: 0, videos: 0 };
  /** The time of the last video that was read. */
  let oldestVideo = Infinity;
  /** Lists whose newest tasks nobody has asked for, or in vain. */
  const isUnread = { audios: true, videos: true };

  const changeOlder = (changes: Partial<PresenterView['older']>) =>
    view.setState(({ older }) => ({ older: { ...older, ...changes } }));

  /** The last page tells whether more come after it. What the seller has removed counts, too: the service keeps it. */
  function noteOlder(list: keyof typeof readUntil, reply: unknown, from: number): void {
    if (from + tasksAtOnce < readUntil[list]) return;
    readUntil[list] = from + tasksAtOnce;
    const records = listRecords(reply);
    changeOlder({ [list]: records.length >= tasksAtOnce });
    if (list === 'videos') oldestVideo = orderedAt(records.at(-1) ?? {});
  }

  function takeVideos(reply: unknown, from = 0): TaskRecord[] {
    noteOlder('videos', reply, from);
    const { hiddenTaskIds, videos } = view.getState();
    const records = withKnownEnds(listRecords(withoutHiddenTasks(reply, hiddenTaskIds)), videos);
    const ids = ['', ...records.map(taskIdOf)];
    const others = videos.filter((video) => !ids.includes(taskIdOf(video)));
    view.setState({ history: newestFirst([...records, ...others]) });
    work.changeVideos((known) => mergeHistoryIntoVideos(known, records));
    return records;
  }

  function takeAudios(reply: unknown, from = 0): TaskRecord[] {
    noteOlder('audios', reply, from);
    const { hiddenTaskIds } = view.getState();
    const records = listRecords(reply).filter((record) => {
      const id = taskIdOf(record);
      return id && !hiddenTaskIds.includes(id);
    });
    work.changeAudios((audios) => withKnownEnds(records, audios).reduce(upsertAudioRecord, audios));
    return records;
  }

  async function listVideos(): Promise<TaskRecord[] | undefined> {
    const reply = await apiClient.listDigitalHumanHistory(tasksAtOnce, 0);
    return isWanted() ? takeVideos(reply) : undefined;
  }

  /**
   * The next page with others than are known: what was ordered since has moved them on, so that some pages go by. Where the
   * service gives the same page again, none of them counts as read.
   */
  async function findOlder(list: keyof typeof readUntil): Promise<{ reply: unknown; from: number }> {
    const isAudios = list === 'audios';
    const until = readUntil[list];
    let lastEnd: string | undefined;
    for (let from = until; ; from += tasksAtOnce) {
      const ask = isAudios ? apiClient.listDigitalHumanTtsTasks : apiClient.listDigitalHumanHistory;
      const reply = await ask(tasksAtOnce, from);
      const { hiddenTaskIds, audios, videos, history } = view.getState();
      const known = new Set([...hiddenTaskIds, ...(isAudios ? audios : [...videos, ...history]).map(taskIdOf)]);
      const ids = listRecords(reply).map(taskIdOf);
      const end = ids.at(-1);
      if (end === lastEnd) return { reply, from: until - tasksAtOnce };
      if (!isWanted() || ids.length < tasksAtOnce || !ids.every((id) => known.has(id))) return { reply, from };
      lastEnd = end;
    }
  }

  async function readOlderVideos(): Promise<void> {
    const { reply, from } = await findOlder('videos');
    if (isWanted()) takeVideos(reply, from);
  }

  /**
   * Without them the page would take an audio for one that has no video, and it would be paid for again unread. A video is
   * younger than its audio, so all are there once an older one is.
   */
  async function readVideosOf(audios: readonly TaskRecord[]): Promise<void> {
    const since = Math.min(...audios.filter(isReadyAudio).map(orderedAt));
    // A service that gives the same page again has no others.
    let last = Infinity;
    while (isWanted() && view.getState().older.videos && oldestVideo > since && oldestVideo < last) {
      last = oldestVideo;
      await readOlderVideos();
    }
  }

  /** Fails without a word. Where nobody has asked for it, what stands there stays. */
  async function refreshVideoHistory({ isPressed = false } = {}): Promise<void> {
    if (!work.isSignedIn()) return;
    isUnread.videos = false;
    try {
      await listVideos();
    } catch {
      isUnread.videos = true;
      view.setState(({ history, videos }) => ({ history: isPressed ? [] : withKnownEnds(history, videos) }));
    }
  }

  /** Fails without a word: the next time it goes on. */
  const readVideosOfAudios = () => readVideosOf(view.getState().audios).catch(() => undefined);

  async function refreshAudioHistory({ quietly = false } = {}): Promise<void> {
    if (!work.isSignedIn()) return;
    isUnread.audios = false;
    try {
      const reply = await apiClient.listDigitalHumanTtsTasks(tasksAtOnce, 0);
      if (!isWanted()) return;
      const records = takeAudios(reply);
      if (quietly) return;
      if (records.length > 0) show(`已加载 ${records.length} 条历史音频任务。`, 'success');
      else show('暂无历史音频任务。', 'info');
      await readMissing();
    } catch (error) {
      isUnread.audios = true;
      if (!quietly) show(presenterErrorText(error, '历史音频读取失败，请稍后重试。'), 'danger');
    }
  }

  /** Asks for nothing where all is there. */
  async function readMissing(): Promise<void> {
    await Promise.all([
      isUnread.videos && refreshVideoHistory(),
      isUnread.audios && refreshAudioHistory({ quietly: true }),
    ]);
    await readVideosOfAudios();
  }

  return {
    refreshVideoHistory,
    refreshAudioHistory,
    readMissing,
    /** The same for the buttons, which wait for it. */
    reloadVideos: () =>
      work.during('history', async () => {
        await refreshVideoHistory({ isPressed: true });
        await readVideosOfAudios();
      }),

    /** Older audios never come without their videos. */
    async loadOlder(): Promise<void> {
      changeOlder({ loading: true, hasFailed: false });
      try {
        const [{ reply, from }] = await Promise.all([findOlder('audios'), readOlderVideos()]);
        await readVideosOf(listRecords(reply));
        if (isWanted()) takeAudios(reply, from);
      } catch {
        changeOlder({ hasFailed: true });
      } finally {
        changeOlder({ loading: false });
      }
    },

    /** True: the request whose reply never came has become a task, which the page now follows. */
    async recoverTimedOutVideo(requestId: string): Promise<boolean> {
      try {
        const record = findTaskByClientRequestId((await listVideos()) ?? [], requestId);
        if (!record) return false;
        view.setState({ currentVideo: { id: taskIdOf(record), record } });
        work.changeVideos((videos) => putVideoRecord(dropPlaceholder(videos, requestId), record));
        requests.settle(requestId, record);
        void queries.queryCurrentVideoTask();
        return true;
      } catch {
        return false;
      }
    },

    async copyHistoryScript(record: TaskRecord): Promise<void> {
      const script = readFirstText(record, scriptKeys);
      if (!script) return show('这条历史记录没有可复制的文案。', 'danger');
      try {
        await work.copyText(script);
        show('文案已复制。', 'success');
      } catch {
        show(script, 'info');
      }
    },

    /** The settings of an earlier video, and its audio where that is still listed; else a new one has to be made first. */
    async refillFromHistory(record: TaskRecord): Promise<void> {
      const script = readFirstText(record, scriptKeys);
      const portrait = readFirstText(record, ['avatar_image_url', 'avatarImageUrl', 'image_url', 'imageUrl']);
      const voiceId = readFirstText(record, ['voice_id', 'voiceId']);
      if (!script || !portrait || !voiceId) {
        show('历史记录缺少文案、图片或音色，无法重新生成。', 'danger');
        return;
      }
      if (!(await work.mayReplaceScript()) || !isWanted()) return;
      work.change((state) => ({
        script,
        written: writtenDraft(state.drafts, script),
        voiceId,
        portrait: { url: portrait, name: '历史图片' },
        ratio: readFirstText(record, ['aspect_ratio', 'aspectRatio']) || chosenRatio(state) || builtInRatios[0] || '',
        hasSubtitles: (record.subtitle_enabled ?? record.subtitleEnabled) !== false,
        subtitleStyle: readFirstText(record, ['subtitle_style', 'subtitleStyle']) || chosenStyle(state) || usualStyleId,
        isAuthorized: false,
      }));
      // Others that are ticked would be paid for in its place.
      const isIts = (audio: TaskRecord) => spokenTextOf(audio) === script && voiceIdOf(audio) === voiceId;
      const [own] = newestFirst(view.getState().audios.filter(isReadyAudio).filter(isIts));
      const audioToRemake = own ? taskIdOf(own) : '';
      view.setState({ audioToRemake, portraitCheck: undefined });
      work.selectAudios([audioToRemake]);
      show('已填入历史记录，请重新确认授权后提交生成；重新生成会重新扣点。', 'info');
    },

    async hideAudioRecord(record: TaskRecord): Promise<void> {
      const id = taskIdOf(record);
      if (!id) return show('这条音频记录缺少任务编号，无法删除。', 'danger');
      if (!(await work.mayRemove('确定删除这条音频记录吗？', record))) return;
      hide(id);
      show('音频记录已从本地删除。', 'success');
    },

    async hideHistoryRecord(record: TaskRecord): Promise<void> {
      const id = ownTaskId(record);
      if (!id) return show('这条任务记录缺少任务编号，无法删除。', 'danger');
      if (!(await work.mayRemove('确定删除这条任务记录吗？', record))) return;
      hide(id);
      show('任务记录已从本地删除。', 'success');
    },
  };

  /** Only on this computer: the service keeps the task. */
  function hide(id: string): void {
    const others = (records: readonly Fields[]) => records.filter((record) => taskIdOf(record) !== id);
    view.setState(({ hiddenTaskIds, history, currentVideo }) => ({
      hiddenTaskIds: hideTask(work.store, hiddenTaskIds, id),
      history: others(history),
      currentVideo: currentVideo?.id === id ? undefined : currentVideo,
    }));
    work.changeVideos(others);
    work.changeAudios(others);
  }
}

export type VideoHistory = ReturnType<typeof createVideoHistory>;
