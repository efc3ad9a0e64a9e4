/*
 * Takes a press on the page through to a running task. A submit checks its preconditions, makes an
 * id and a task, and gives runOlderTask a body that uploads the pictures and builds the request.
 * Regenerating sends the stored payload again without uploading, and resuming follows a task that
 * already has a task id. They share one small store, which tells the page what to show, why a
 * press was refused and whether a submission awaits its answer. Session, title and folder come
 * from latest() when needed, since this object outlives single renderings.
 */
import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { type FormValues, paramValue } from '../../core/base/form-values.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { responseRecord } from '../../core/base/reply-readers.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import {
  newOlderTask,
  type OlderTask,
  resumeOlderTask,
  runOlderTask,
} from '../../core/tasks/older-requests/older-task.ts';
import { namedByCode, type TaskWords } from '../../core/tasks/older-requests/older-task-steps.ts';
import { initialOutputDir, rememberedOutputDir } from '../../core/tasks/output-folders.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { findActiveTask, findAutoRestorableTask } from '../../core/tasks/store/page-tasks.ts';
import { patchGenerationTask } from '../../core/tasks/store/task-store.ts';
import { uploadErrorDetail } from '../../core/tasks/uploads/upload-error-text.ts';
import { isWithoutAddress, uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { workspaceLabelForTemplate } from '../../forms/templates/workspace-labels.ts';
import { fieldsOfPress } from '../image-order.ts';
import { type MaterialRole, mainPictureRequest, refuseUnknownSize, roles, sliceOf } from './main-picture-request.ts';

/**
 * Stored tasks are looked up under this name, and it is part of request ids and file names, so
 * another value would part the page from its earlier tasks.
 */
export const page = 'product';

export type Uploads = Record<MaterialRole | 'reference', File[]>;

interface MainPicturesSetup {
  apiClient: ApiClient;
  businessMode: BusinessMode;
  /** As they are now: the page gives new ones with every rendering. */
  page: () => {
    title: string;
    session: LoginSession | null;
    outputDir: string;
    chooseOutputDir: (folder: string, remember?: boolean) => void;
  };
}

const words: TaskWords = { saving: '已生成 4 个结果，正在并行保存', unsaved: '已生成 4 个预览' };
const resumedWords: TaskWords = { saving: '正在恢复本地预览', unsaved: '已恢复 4 个预览' };

/** What the page speaks of: its last run, or a task that was chosen since. Records and files of the others go on. */
interface MainPicturesView {
  shownId: string;
  /** Why the last press has led to nothing. */
  refusal: string;
  /**
   * True from the start of a run until onAnswered is called, not until the pictures are finished.
   */
  isSubmitting: boolean;
}

/** The page's paid work. It goes on while the page is hidden. */
export function createMainPictures({ apiClient, businessMode, page: latest }: MainPicturesSetup) {
  const view = createStore<MainPicturesView>(() => ({ shownId: '', refusal: '', isSubmitting: false }));
  // For the domestic market this gives 'domestic-product', and a repeated request adds
  // '-regenerate' to it.
  const prefix = `${businessMode}-${page}`;
  // The folder of the task itself comes first, then the one the page has now, then the default. An
  // empty string counts as no folder and falls through to the next.
  const folderOf = (task?: StoredGenerationTask) =>
    task?.outputDir || latest().outputDir || initialOutputDir(page, businessMode);
  const show = (task: StoredGenerationTask) => view.setState({ shownId: task.id, refusal: '' });

  // Dropping the shown id keeps the refusal from standing beside the progress of an older task.
  // setState merges, so a submission that still awaits its answer keeps its flag.
  const refuse = (refusal: string) => view.setState({ shownId: '', refusal });

  async function run(request: OlderTask): Promise<void> {
    const { id } = request.task;
    // One write shows the new task and removes an earlier refusal before any request goes out.
    view.setState({ shownId: id, refusal: '', isSubmitting: true });
    // Whatever the page speaks of by then.
    const onAnswered = () => view.setState({ isSubmitting: false });
    await runOlderTask(apiClient, { ...request, onAnswered });
  }

  async function submitWorkspaceRequest(form: FormValues, model: string, uploads: Uploads): Promise<void> {
    const { session, title, chooseOutputDir } = latest();
    // Both refusals come before the id and the task are made, so a refused press leaves neither
    // behind.
    if (!session?.access_token) return refuse('请先登录账号后再提交任务');
    if (uploads.product.length === 0) return refuse('请先上传商品图');
    const { params } = form;
    // A folder given in the form wins over the one that folderOf finds.
    const outputDir = paramValue(params, '输出目录', folderOf());
    chooseOutputDir(outputDir);

    const id = makeClientRequestId(prefix, session);
    const files = roles.flatMap((role) => uploads[role]);
    const fileNames = files.map(({ name }) => name);
    // Filled by upload while the body runs, and read again in accepted. The reason why a picture
    // was left out thus stays visible after the message changes.
    const notes: string[] = [];
    const task = newOlderTask({
      ...fieldsOfPress({ session, businessMode, outputDir }),
      id,
      page,
      workspace: workspaceLabelForTemplate(page, businessMode),
      title,
      outputCount: '4',
      message: `已读取 ${files.length} 个文件`,
      saveAs: { baseName: `${businessMode}_${page}`, slice: sliceOf(params) },
      selectedClientModel: model,
      clientResultFlow: 'collage_then_client_slice',
    });
    // Taken at the press and compared once the uploads are done. If somebody signs in to another
    // account meanwhile, the request is never built, so the new account isn't charged for it.
    const account = currentAccountScope();
    // A function, so that sizes, uploads and the account are dealt with inside the run, when the
    // page already shows the task.
    const body = async () => {
      refuseUnknownSize(model, params);
      const addresses = await upload(uploads, notes);
      refuseUnless(isAccountScopeCurrent(account), '账号已切换，本次未提交');
      // Counts addresses, not chosen files. With three product photos and two scene photos whose
      // upload fails, the task begins with 5 files read and goes on with 3 uploaded, followed by
      // the note on the scene.
      const message = [`已上传 ${roles.flatMap((role) => addresses[role]).length} 个文件`, ...notes].join('；');
      patchGenerationTask(id, { status: '提交任务', progress: 40, message });
      return mainPictureRequest({ clientRequestId: id, businessMode, model, form, addresses, fileNames });
    };
    const accepted: TaskWords['accepted'] = (submitted) => ({
      message: [namedByCode(submitted).message, ...notes].join('；'),
    });
    await run({ task, body, words: { ...words, accepted } });
  }

  /**
   * Only the product has to be there. What else can't be uploaded is left out, and noted. A photo that the service has, and
   * gives no address for, may be there with the next press.
   */
  async function upload(uploads: Uploads, notes: string[]): Promise<Record<MaterialRole, string[]>> {
    // One failure gives up the whole role: its list becomes empty, even if other files of that
    // role went up.
    const optional = (role: MaterialRole, name: string) =>
      uploadFiles(apiClient, uploads[role], role).catch((error: unknown) => {
        // Thrown on even for an optional role, which ends this submission instead of paying for a
        // request without that photo.
        if (isWithoutAddress(error)) throw error;
        notes.push(`${name}上传失败，已跳过：${uploadErrorDetail(error)}`);
        return [];
      });
    // Without a catch, so a failure here ends the body. The optional roles start only after it and
    // then run side by side.
    const product = await uploadFiles(apiClient, uploads.product, 'product');
    const [scene, model] = await Promise.all([optional('scene', '场景图'), optional('model', '模特图')]);
    return { product, model, scene };
  }

  /** The same request once more, which is paid for anew. */
  async function regenerateWorkspaceTask(task: StoredGenerationTask): Promise<void> {
    const { session, title, chooseOutputDir } = latest();
    const { regenerateRequest, taskId, saveAs } = task;
    if (!session?.access_token) return refuse('请先登录账号后再重新生成');
    if (!regenerateRequest) return refuse('这条任务缺少可复用参数，无法一键重新生成');
    // Earlier versions of the program have left other methods in the list.
    const method: string = regenerateRequest.submitMethod;
    // These methods are refused before an id is made, so that their tasks never reach the submit
    // calls below.
    if (method === 'generation-v2') {
      return refuse('这条任务不能一键重生成；原结果会自动同步，新任务请回原生成页提交');
    }
    if (method === 'product_fast') return refuse('该高速主图任务暂不支持一键重新生成，请在下方重新提交');

    const id = makeClientRequestId(`${prefix}-regenerate`, session);
    const outputDir = folderOf(task);
    chooseOutputDir(outputDir);
    // Prefers the id that the service gave. A task that never got one is named by its local id in
    // both fields.
    const origin = { regenerated_from_task_id: taskId || task.id, regenerated_from_local_task_id: task.id };
    const { payload } = regenerateRequest;
    // The spread has to come first: the new id then replaces the stored one, and the origin is
    // added to the stored params without losing them.
    const body: Fields = {
      ...payload,
      client_request_id: id,
      params: { ...responseRecord(payload.params), ...origin },
    };
    const { selectedClientModel, clientResultFlow, targetOutputSize, details } = task;
    // What decides how the result is handled, the slicing in saveAs included, is taken over from
    // the old task. Only the base name changes, which tells the new files from the earlier ones.
    const again = newOlderTask({
      ...fieldsOfPress({ session, businessMode, outputDir }),
      ...{ selectedClientModel, clientResultFlow, targetOutputSize, details },
      id,
      page,
      workspace: task.workspace || workspaceLabelForTemplate(page, businessMode),
      title: task.title || title,
      outputCount: task.outputCount || '4',
      saveAs: { ...saveAs, baseName: `${businessMode}_${page}_regenerate` },
      status: '提交任务',
      progress: 35,
      message: '正在重新提交任务',
    });
    // Only 'detail' has a submit call of its own here; every method that gets this far otherwise
    // uses the general one.
    const submit = method === 'detail' ? apiClient.submitDetailGeneration : apiClient.submitGeneration;
    // An answer without a task id still counts as accepted, and the message sends the user to the
    // task records.
    const accepted: TaskWords['accepted'] = (submitted) =>
      submitted.taskId ? namedByCode(submitted) : { message: '服务端已接收任务，请稍后在任务记录中查看结果' };
    await run({ task: again, body, submit, words: { ...words, accepted } });
  }

  return {
    view,
    submitWorkspaceRequest,
    regenerateWorkspaceTask,
    // Passing false keeps the folder of an old task from being remembered as the page's choice.
    restore(task: StoredGenerationTask): void {
      show(task);
      latest().chooseOutputDir(folderOf(task), false);
    },

    /** Takes up what an earlier sign-in has left. What has no task yet is looked up, or ended, by the sweep. */
    async resumeWorkspaceTask(): Promise<void> {
      const known = findAutoRestorableTask(page, businessMode);
      if (known) show(known);
      // A finished task is shown without changing the folder. An unfinished one brings its folder
      // along, but only if none is remembered for this page and market.
      const isUnfinished = known && !isAt(known, 'saved', 'partly');
      if (isUnfinished && !rememberedOutputDir(page, businessMode)) latest().chooseOutputDir(folderOf(known), false);
      // Looked up separately, so the task that is resumed need not be the one shown above.
      const task = findActiveTask(page, businessMode);
      const isNewer = task?.generationRoute === 'v2';
      // Showing a known task needs no sign-in, but following it does. Tasks of the 'v2' route are
      // left alone here.
      if (task?.taskId && !isNewer && latest().session?.access_token) {
        await resumeOlderTask(apiClient, { task, words: resumedWords });
      }
    },
  };
}

export type MainPictures = ReturnType<typeof createMainPictures>;
