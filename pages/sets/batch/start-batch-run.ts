/*
 * Turns one order from the batch page into a stored task per line and sends all of them side by
 * side. The order is checked, named and written to the task store before the table shows it and
 * the first upload starts, so a refusal up to then leaves nothing half sent. Records, table rows
 * and requests are joined by the line's index and by ids built from one group id. A refusal is
 * thrown and becomes a notice in the exported function, while isUploading in the view keeps
 * further presses out during a run.
 */
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { digest } from '../../core/base/digest.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import { fileBaseName, safeFolderName } from '../../core/tasks/file-names.ts';
import { newOlderTask, runOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { initialOutputDir, rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { distinctPhotoNames } from '../../core/tasks/photo-names.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { productFolderName } from '../../core/tasks/saving/save-layouts.ts';
import { roomForTasks } from '../../core/tasks/store/task-records.ts';
import { type BatchLine, batchLabel, materialWord, productName, tableLine, twoDigits } from './batch-lines.ts';
import { detailCount, pageId } from './batch-settings.ts';
import type { BatchOrder, BatchWork } from './batch-work.ts';
import { detailRequest, sliceOfLine } from './detail-request.ts';
import { lineWords, patienceOf } from './line-steps.ts';
import { linesOf, thingOfLine } from './ordered-lines.ts';
import { createUploads } from './upload-once.ts';
import { batchVideoModelLabel, scriptMark } from './video-lines.ts';
import { videoRequest } from './video-request.ts';

export const tooManyText = '一次提交的任务过多，请减少商品或模板';

/** All that can be refused before anything is uploaded. */
function checkedLines(work: BatchWork, order: BatchOrder): BatchLine[] {
  // The checks run from the general to the particular and the first that fails ends the press, so
  // the seller gets one reason at a time.
  const { taskType, materials } = order;
  refuseUnless(Boolean(work.session()?.access_token), '请先登录账号后再提交任务');
  refuseUnless(materials.productFiles.length > 0, `请先上传${materialWord(taskType)}`);
  const lines = linesOf(order);
  refuseUnless(lines.length > 0, '请先填写至少一个视频脚本文案');
  // Room is asked for the whole batch at once: with room for 5 tasks, an order of 6 lines is
  // refused entirely and not cut down to 5.
  const { tasks, clock } = work.parts;
  refuseUnless(lines.length <= roomForTasks(tasks.loadGenerationTasks(), clock.now()), tooManyText);
  return lines;
}

/**
 * Films, and sheets of the older models: every line is a paid request of its own, and all of them leave at once. Resolves
 * when the last one has ended.
 */
export async function startBatchRun(work: BatchWork, order: BatchOrder): Promise<void> {
  const { businessMode, parts, view } = work;
  // Nothing is awaited between this check and the point in sendAll that raises the flag, so two
  // quick presses can't both get through. An await added in between would open that gap.
  if (view.getState().isUploading) return;
  const tell = work.notice.press();
  try {
    const planned = checkedLines(work, order);
    // An empty folder setting falls back too, hence || and not ??.
    const outputDir = order.settings.outputDir || initialOutputDir(pageId, businessMode);
    // Names must be settled before the records are built, since title and subfolders are made from
    // them. Films keep the name of their script's place.
    const lines = order.taskType === 'video' ? planned : namedApart(planned, work, order, outputDir);
    // One id for the whole press; with group id G, three lines become G-0, G-1 and G-2.
    const groupId = makeClientRequestId(`${pageId}-${order.taskType}`, work.session());
    const records = lines.map((line, index) => recordOf(work, order, { line, index, groupId, outputDir }));
    // The records are written before any request leaves, so that no paid task runs without a trace
    // here. If that fails, nothing has been uploaded yet.
    const isStored = parts.tasks.upsertGenerationTasks(records);
    refuseUnless(isStored, '本地任务记录未能保存，本次未提交；请检查本地存储空间后重试');
    rememberOutputDir(pageId, businessMode, outputDir);
    // These ids must be formed just as in recordOf, or the rows no longer match their tasks.
    work.begin(
      order.taskType,
      lines.map((line, index) => tableLine(line, `${groupId}-${index}`)),
    );
    tell(`本次批量结果将自动保存到：${outputDir}`, false, { fields: ['taskType', 'materials'] });
    // Awaited inside the try, so that a rejection from the sending also ends up as a notice.
    await sendAll(work, order, lines, records);
  } catch (error) {
    tell(messageForSeller(error), true);
  }
}

/** The results of a product lie in a folder that is named after its photo. */
function namedApart(lines: readonly BatchLine[], work: BatchWork, order: BatchOrder, folder: string): BatchLine[] {
  // Marks, photos and names all run parallel to productFiles. Lines that share a photo, one for
  // each template for instance, therefore get the same name and the same mark.
  const { productFiles } = order.materials;
  const label = batchLabel(order.taskType, work.businessMode);
  // One that was downloaded anew has another time. Its content isn't read: meanwhile a second press would order once more.
  const things = marksOf(productFiles.map(({ name, size, type }) => [name, size, type]));
  const earlier = marksOf(productFiles.map(fileSignature));
  const photos = productFiles.map((file, index) => ({
    thing: things[index] ?? '',
    earlier: earlier[index] ?? '',
    name: productName(file, index),
  }));
  const nameOnDisk = (name: string) => productFolderName(name, label);
  const known = work.parts.tasks.loadGenerationTasks().flatMap(productOf);
  const names = distinctPhotoNames(photos, { page: pageId, folder, nameOnDisk, known });
  return lines.map((line) => {
    // Found by the identity of the File object. For a file that isn't in the list the place is -1,
    // so the line keeps its own name and carries no photo mark.
    const place = productFiles.indexOf(line.file);
    return { ...line, name: names[place] ?? line.name, photo: photos[place]?.thing };
  });
}

/** Photos of one press are different products, also where they are alike. */
function marksOf(signatures: readonly unknown[]): string[] {
  const texts = signatures.map((signature) => JSON.stringify(signature));
  return texts.map((text, index) => {
    // Counts equal texts before this one only. Three alike photos with text T are digested as T,
    // T1 and T2, so the first keeps its mark whether or not twins follow it.
    const alike = texts.slice(0, index).filter((other) => other === text);
    return digest(`${text}${alike.length || ''}`);
  });
}

/** Its results may have come into another folder than the one they were ordered for. */
function productOf({ page, outputDir: folder = '', details }: StoredGenerationTask) {
  // Reads back what recordOf wrote on earlier presses. Films carry no productPhoto and so drop
  // out; the list of none or one suits flatMap.
  const { productPhoto: thing, 线路: name } = details ?? {};
  return page === pageId && thing && name ? [{ folder, thing, name }] : [];
}

/**
 * A line with its position in the press. The index counts from 0 and must be the one used for the
 * table row, as it goes into the task id.
 */
interface PlacedLine {
  line: BatchLine;
  index: number;
  groupId: string;
  outputDir: string;
}

function recordOf(work: BatchWork, order: BatchOrder, placed: PlacedLine): StoredGenerationTask {
  const { line, index, groupId, outputDir } = placed;
  const { businessMode } = work;
  const { taskType, settings } = order;
  const isVideo = taskType === 'video';
  const label = batchLabel(taskType, businessMode);
  // With template A and photo cup.jpg, a sheet goes into the subfolders A and cup and is titled "A
  // / cup". Without a template the first folder is a fixed name for films and the label for
  // sheets.
  const product = isVideo ? line.name : fileBaseName(line.name);
  const folders = [line.template?.name ?? (isVideo ? '视频脚本' : label), product];
  // Keys that don't apply are left out altogether, not stored as undefined. Of a film's script
  // only the digest goes into the details, enough to compare it but not to read it.
  return newOlderTask({
    id: `${groupId}-${index}`,
    businessMode,
    page: pageId,
    workspace: label,
    title: line.template ? `${line.template.name} / ${product}` : line.name,
    outputCount: isVideo ? '1' : String(detailCount),
    operator: work.session()?.actor_user_name || '当前账号',
    outputDir,
    saveAs: {
      baseName: `${businessMode}_${taskType}_${twoDigits(index + 1)}`,
      subDirs: folders.map((folder) => safeFolderName(folder, label)),
      ...(!isVideo && { slice: sliceOfLine(line) }),
    },
    message: isVideo
      ? `视频模型：${batchVideoModelLabel}`
      : line.template
        ? `模板：${line.template.name}`
        : line.ruleText,
    details: {
      线路: line.name,
      规则: line.ruleText,
      orderedThing: thingOfLine(businessMode, order, line),
      ...(line.photo && { productPhoto: line.photo }),
      ...(isVideo && {
        model: batchVideoModelLabel,
        seconds: settings.videoDuration,
        videoScript: scriptMark(line.script ?? ''),
      }),
    },
    ...(!isVideo && { selectedClientModel: settings.imageModel }),
  });
}

/**
 * Expects records[i] to belong to lines[i], and at least one line; the caller sees to both.
 */
async function sendAll(
  work: BatchWork,
  order: BatchOrder,
  lines: readonly BatchLine[],
  records: readonly StoredGenerationTask[],
): Promise<void> {
  const { apiClient, businessMode, parts, view } = work;
  const { taskType, settings, materials, templates } = order;
  const { imageModel, matchMode } = settings;
  const isVideo = taskType === 'video';
  // New for each run, so a file is shared among the lines of this press but uploaded again by the
  // next one.
  const uploads = createUploads(apiClient, parts.upload);
  // Starts the pictures of the whole order early; a line with the same File later gets the same
  // promise. In other modes a line uploads just what it carries.
  if (!isVideo && matchMode === 'normal') {
    // They are waited for by every line, which also tells when one fails.
    void Promise.allSettled([uploads.all(materials.modelFiles, 'model'), uploads.all(materials.sceneFiles, 'scene')]);
  }

  async function bodyOf(line: BatchLine, id: string): Promise<Fields> {
    const frame = { id, businessMode, imageModel, templates };
    // One failed upload rejects the body of this line, and of the others that use the same file.
    const [product, models, scenes] = await Promise.all([
      uploads.one(line.file, isVideo ? 'reference' : 'product'),
      uploads.all(line.modelFiles, 'model'),
      uploads.all(line.sceneFiles, 'scene'),
    ]);
    if (isVideo) return videoRequest(line, { ...frame, picture: product, settings });
    return detailRequest(line, { ...frame, matchMode, addresses: { product, models, scenes } });
  }

  // Counts answers, not finished runs. With 3 lines the flag falls at the third call of
  // onAnswered; an empty batch would never lower it, which checkedLines rules out.
  let openCount = lines.length;
  const onAnswered = () => {
    openCount -= 1;
    if (openCount === 0) view.setState({ isUploading: false });
  };
  // Films take the general route whatever image model is set.
  const isDetailRoute = !isVideo && imageModel === 'image_gpt';
  const run = (line: BatchLine, task: StoredGenerationTask) =>
    runOlderTask(
      apiClient,
      {
        task,
        // Given as a function, so the uploads of a line begin when its run asks for the body.
        body: () => bodyOf(line, task.id),
        submit: isDetailRoute ? apiClient.submitDetailGeneration : apiClient.submitGeneration,
        patience: patienceOf(task),
        words: lineWords(task),
        onAnswered,
      },
      parts,
    );
  // Raised before the first run starts, or an early last answer could be overwritten and leave the
  // page locked.
  view.setState({ isUploading: true });
  await Promise.all(records.map((task, index) => run(lines[index] as BatchLine, task)));
}
