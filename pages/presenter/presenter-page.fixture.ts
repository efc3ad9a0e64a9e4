import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { Fields } from '../core/base/read-first.ts';
import { ApiRequestError } from '../core/base/request-errors.ts';
import { memoryStorage } from '../core/tasks/store/memory-storage.fixture.ts';
import { createPresenterWork } from './presenter-work.ts';
import type { TaskRecord } from './tasks/task-record.ts';

const session = { access_token: 't', actor_user_id: 7 };
const voices = [{ voice_id: 'v1', name: '少女音色', language: 'zh-CN' }, { voice_id: 'v2' }];

export const refusal = (status: number, detail = '内容未通过审核') =>
  new ApiRequestError(status, { detail }, `${detail}。`);
export const lostReply = () => new ApiRequestError(0, { code: 'network_error' }, '服务器连接失败，请稍后重试');
export const timeUp = () => new ApiRequestError(0, { code: 'request_timeout' }, '请求响应超时，请稍后重试');

/** The presenter page without a page, and a service that takes every request unless told otherwise. */
export function presenterPage(options: Fields = {}) {
  const storage = memoryStorage();
  const tasks: TaskRecord[] = [];
  /** Bodies of paid requests, in the order in which they left. */
  const sent: Fields[] = [];
  const time = { passed: 0 };
  const balance = { readings: 0 };
  const answers = {
    /** What becomes of the reply to a request that the service has taken; `refuse` comes before it. */
    reply: async (_body: Fields): Promise<void> => undefined,
    /** Fails, or gives a reply that says no. */
    refuse: (_body: Fields): Fields | undefined => undefined,
    status: 'succeeded',
    /** Comes before the reply to a question about a task. */
    query: async (): Promise<void> => undefined,
    /** Replies to orders carry the id of the task. */
    namesTasks: true,
    check: (): Fields => ({ passed: true }),
    /** What the seller says to a question of the page. */
    seller: async (_question: { title: string; body?: unknown }): Promise<boolean> => true,
  };

  const take = (kind: 'tts' | 'video') => async (body: Fields) => {
    sent.push(body);
    const no = answers.refuse(body);
    if (no) return no;
    const media = { [kind === 'tts' ? 'audio_url' : 'video_url']: `/files/${sent.length}` };
    const task = { task_id: `${kind === 'tts' ? 'dhtts_' : 'dhv_'}${sent.length}`, ...body, result: media };
    tasks.unshift(task);
    await answers.reply(body);
    return { ...(answers.namesTasks && { task_id: task.task_id }), status: 'queued' };
  };
  const list = (prefix: string) => async (limit: number, offset: number) => ({
    items: tasks.filter(({ task_id: id }) => String(id).startsWith(prefix)).slice(offset, offset + limit),
  });
  const query = async (id: string) => {
    await answers.query();
    return { ...tasks.find(({ task_id: known }) => known === id), status: answers.status };
  };
  const write = async (body: Fields) => {
    sent.push(body);
    const no = answers.refuse(body);
    if (no) return no;
    await answers.reply(body);
    return { script: `文案 ${sent.length}`, charged_points: 0.2 };
  };
  const api = {
    getDigitalHumanOptions: async () => ({ voice_list: voices, video_generation_enabled: true, ...options }),
    submitDigitalHumanTtsTask: take('tts'),
    submitDigitalHumanTask: take('video'),
    listDigitalHumanTtsTasks: list('dhtts_'),
    listDigitalHumanHistory: list('dhv_'),
    getDigitalHumanTtsTask: query,
    getDigitalHumanTask: query,
    generateDigitalHumanScript: write,
    rewriteDigitalHumanScript: write,
    checkDigitalHumanAvatar: async () => answers.check(),
  };

  /** The page as it is after a start of the program. */
  const open = async () => {
    const work = createPresenterWork({
      account: beginAccountScope(session),
      apiClient: api as unknown as ApiClient,
      page: () => ({ session, confirm: (question) => answers.seller(question) }),
      parts: {
        store: storage,
        now: () => Date.now() + time.passed,
        upload: (async () => ['https://up.example/portrait.png']) as never,
        copyText: async () => undefined,
        announceQuotaChange: () => void balance.readings++,
      },
    });
    await work.loadOptions();
    return work;
  };
  return {
    storage,
    journal: () => JSON.parse(storage.getItem('plrn.digitalHuman.pending.account-7') ?? '[]') as Fields[],
    tasks,
    sent,
    sentTexts: () => sent.map(({ script_text: text }) => text),
    answers,
    time,
    balance,
    open,
  };
}

export const draftsOf = (...texts: string[]) =>
  texts.map((text) => ({ id: text, text, source: 'manual' as const, createdAt: '' }));

/** Lets everything go on that waits for no timer. */
export const settled = () => new Promise((done) => setTimeout(done));
