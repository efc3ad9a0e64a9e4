/*
 * Turns a submitted form and its images into request bodies and into the task records that stand
 * for them. submissionRecord makes a single record from the form alone, so it can exist before any
 * upload. requestInput and pendingRequests need the uploaded addresses, and pendingRequests runs
 * requestInput once per picture to get a body for each. Throughout, the uploaded addresses must
 * have the order that filesOf gives the files, because they are matched to images by position and
 * not by id.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { buildGenerationV2Body } from '../../core/contracts/generation-v2/request/canonical-body.ts';
import {
  clampImageCount,
  type MultiImageReference,
  type MultiImageRequestInput,
  multiImageGpt25QuoteRequest,
} from '../../core/contracts/multi-image/request-bodies.ts';
import { fileSignature } from '../../core/tasks/draft-keys.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { newOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { thingKey } from '../../core/tasks/store/own-things.ts';
import type { ComposerImage } from '../../forms/composer/composer-image.ts';
import type { ComposerSubmission } from '../../forms/composer/composer-props.ts';
import {
  composerFamilyForModel,
  composerFamilyLabel,
  estimatedPoints,
  firstChoice,
  type ModelChoice,
  modelIdForComposerFamily,
  sentTier,
  sizeLabel,
} from './model-choices.ts';
import { type PageWorkBase, pageId } from './page-work-base.ts';

/** What the seller has submitted. */
export interface Submission {
  form: ComposerSubmission;
  images: readonly ComposerImage[];
}

/** The same as the page has it; the rest of a submission says it once more. */
export interface FormContents extends Pick<Submission, 'images'> {
  form: Omit<ComposerSubmission, 'prompt_text' | 'image_refs' | 'params'>;
}

export function choiceOf({ model, resolution, ratio }: ComposerSubmission): ModelChoice {
  return { family: composerFamilyForModel(model, firstChoice.family), tier: resolution, ratio };
}

/**
 * Images without a file are dropped, so the result can be shorter than the list of images. Its
 * order is what imageRefsWithUploads counts on when it hands the addresses out again.
 */
export const filesOf = (images: readonly ComposerImage[]): File[] => images.flatMap(({ file }) => file ?? []);

/** Of these words and photos the service draws another picture each time. */
export const thingOf = ({ form, images }: FormContents, businessMode: BusinessMode): string =>
  thingKey(
    pageId,
    businessMode,
    images.map(({ file }) => fileSignature(file)),
    form.prompt,
    form.ratio,
  );

export const sendingText = '正在提交图片生成任务';

export const startText = (files: readonly File[]): string => (files.length > 0 ? '正在上传素材' : sendingText);

/** The images as the prompt names them, each with the address under which its file was uploaded. */
function imageRefsWithUploads(images: readonly ComposerImage[], uploaded: readonly string[]): MultiImageReference[] {
  // A copy, because shift empties it while the same uploaded list still goes out as urls, and
  // pendingRequests passes it in again for every picture.
  const addresses = [...uploaded];
  // Only an image with a file takes the next address. With a file on the first and third image and
  // uploaded ['u1', 'u2'], the first gets u1, the second keeps its own url without using up an
  // address, and the third gets u2. If the addresses run out, the image falls back to its own url.
  return images.map(({ id, file, url, fileName, role, label, insertedToken }) => ({
    id,
    placeholder: label,
    url: (file && addresses.shift()) || url,
    fileName,
    role,
    label,
    insertedToken,
  }));
}

/** What every body of a submission is built from. */
export function requestInput(
  { form, images }: Submission,
  uploaded: readonly string[],
  businessMode: MultiImageRequestInput['businessMode'],
  clientRequestId: string,
): MultiImageRequestInput {
  // The tier goes out through sentTier and not as the raw form.resolution, as it does in the
  // details of submissionRecord, so body and record name the same one.
  const choice = choiceOf(form);
  return {
    businessMode,
    modelFamily: choice.family,
    sizeTier: sentTier(choice),
    aspectRatio: form.ratio,
    outputCount: clampImageCount(form.count),
    userRequirements: form.prompt,
    prompt: form.prompt,
    urls: uploaded,
    imageRefs: imageRefsWithUploads(images, uploaded),
    outputFormat: form.format,
    clientRequestId,
  };
}

/** One task for the whole submission, before anything is uploaded. */
export function submissionRecord(work: PageWorkBase, { form, images }: Submission, id: string): StoredGenerationTask {
  const choice = choiceOf(form);
  // Counts files and not images: a submission whose images all come by address alone has 0 here,
  // and its record starts with 正在提交任务 instead of the upload message.
  const fileCount = filesOf(images).length;
  return newOlderTask({
    id,
    businessMode: work.businessMode,
    page: pageId,
    workspace: '图片生成',
    title: '图片生成',
    outputCount: String(clampImageCount(form.count)),
    estimatedPoints: estimatedPoints(choice, form.count),
    operator: work.operator(),
    message: fileCount > 0 ? '正在上传素材' : '正在提交任务',
    selectedClientModel: modelIdForComposerFamily(choice.family),
    targetOutputSize: sizeLabel(choice),
    outputDir: work.outputDir(),
    details: {
      模型: composerFamilyLabel(choice.family),
      清晰度: sentTier(choice),
      比例: form.ratio,
      分辨率: sizeLabel(choice),
      上传图片: `${fileCount} 张`,
      图片引用: form.image_refs.map(({ label }) => label).join('、') || '-',
      photo: images[0]?.fileName ?? '',
      prompt: form.prompt.trim(),
      orderedThing: thingOf({ form, images }, work.businessMode),
    },
  });
}

/** One paid request for each image on the newer road, as it will be sent. */
export function pendingRequests(
  work: PageWorkBase,
  submission: Submission,
  uploaded: readonly string[],
  batch: { id: string; draftKey: string; outputDir: string },
): PendingImageRequest[] {
  const { form, images } = submission;
  // Each picture is a request of its own, so a form count of 3 in batch 'b' gives the ids b-1, b-2
  // and b-3, with 结果序号 running from 1/3 to 3/3. A count of 0 gives an empty list.
  return Array.from({ length: form.count }, (_, index) => {
    const id = `${batch.id}-${index + 1}`;
    // The same id goes into the body as clientRequestId and into the record below, which ties the
    // two together. The body is built before the record because the record takes its output size
    // from body.aspectRatio, while 比例 keeps the ratio as the form has it.
    const body = multiImageGpt25QuoteRequest(requestInput(submission, uploaded, work.businessMode, id));
    return newPendingRequest(buildGenerationV2Body(body, 'submit'), {
      id,
      businessMode: work.businessMode,
      page: pageId,
      workspace: '图片生成',
      title: '图片生成',
      operator: work.operator(),
      outputCount: '1',
      generationBatchId: batch.id,
      outputDir: batch.outputDir,
      saveAs: { baseName: `${work.businessMode}_${pageId}` },
      targetOutputSize: String(body.aspectRatio),
      details: {
        模型: 'Ombrix3.5',
        比例: form.ratio,
        分辨率: `${form.resolution} · ${body.aspectRatio}`,
        结果序号: `${index + 1}/${form.count}`,
        photo: images[0]?.fileName ?? '',
        generationDraftKey: batch.draftKey,
        orderedThing: thingOf(submission, work.businessMode),
      },
    });
  });
}
