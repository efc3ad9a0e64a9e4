/*
 * Turns one picture of a batch into the record from which its request is sent and stored. The
 * checks come first and throw, so no record exists for another account, an incomplete batch, an
 * unfit prompt or references that can't be used. The three uploads then go in one fixed order,
 * model, garment, pose, because the preamble speaks of them by number. Models on the newer road
 * also get them by asset id, and for the others the age of the addresses is checked.
 */
import { accountScopeOf, currentAccountScope } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import {
  assertReferenceUrlsFresh,
  assertUsableReferenceUrl,
} from '../../core/tasks/image-requests/reference-addresses.ts';
import type { UploadedFile } from '../../core/tasks/uploads/upload-files.ts';
import { characterCount, promptMaxCharacters } from '../../forms/composer/prompt-text.ts';
import { isOutfitModel, validateOutfitSelection } from '../outfit-models.ts';
import { pictureTaskRecord } from '../task-record.ts';
import { type PoseEntry, poseEntryKey } from './pose-entry.ts';
import { orderedPicture, type PoseGenerationSettings } from './pose-form.ts';

/** Stands before what the seller writes. It names the three references in the order in which they are sent. */
export const poseReferencePromptPreamble = [
  '图1（第1张参考图）仅提供模特身份、脸部、发型、体型与肤色。保持同一模特，不要保留图1原有服装，不要使用图2或图3的人物身份。',
  '图2（第2张参考图）是服装的唯一来源。让图1模特穿上图2服装，保留服装的款式、颜色、纹理、材质、印花、文字与配饰；不要混入图1或图3的服装。',
  '图3（第3张参考图）仅提供身体姿势、肢体动作与重心参考；不要使用图3的人脸、服装或背景。根据姿势变化自然调整衣物褶皱与遮挡，避免多余肢体。',
  '画风、构图、景别与场景按用户提示词生成；未指定时尽量保留图1场景与风格。只输出一张图片，不拼图、不添加对比图或姿势示意图。',
  '用户提示词：\n',
].join('\n');

/**
 * Counted with characterCount, like the seller's words in checkPrompt, so that both parts together
 * keep within promptMaxCharacters.
 */
export const poseGenerationPromptMaxCharacters = promptMaxCharacters - characterCount(poseReferencePromptPreamble);

/** A picture that the service has, with what this computer knows of it. */
export interface ReferencePicture {
  /**
   * Names the picture on this computer and goes into the details and the ordered thing. The
   * service knows it by the id and address in `upload`.
   */
  localAssetId: string;
  name: string;
  upload: UploadedFile;
}

/**
 * What differs from picture to picture stands beside what the whole batch shares. The pose needs
 * no ReferencePicture: `pose` says which one it is, and `poseUpload` where the service has it.
 */
interface PoseTaskInput {
  id: string;
  batchId: string;
  /** What the press has ordered: the same form goes on with what that has left. */
  order: string;
  /** The place of the picture in its batch, from 0. */
  index: number;
  /** When the batch was made. */
  batchTime: number;
  /** Its place among those of the same piece, from 1: files are numbered by it. */
  garmentOutputNumber: number;
  pose: PoseEntry;
  model: ReferencePicture;
  garment: ReferencePicture;
  poseUpload: UploadedFile;
  businessMode: BusinessMode;
  session: LoginSession;
  outputDir: string;
  settings: PoseGenerationSettings;
}

/** The request that shows the model in a piece of clothing and a pose. */
export function buildPoseGenerationTask(input: PoseTaskInput): StoredGenerationTask {
  const { id, batchId, index, garmentOutputNumber, pose, model, garment, session, outputDir, settings } = input;
  const { accountScope } = currentAccountScope();
  // An empty scope is refused on its own: without that, a session whose scope is empty as well
  // would pass as the same account.
  const isOwn = accountScope !== '' && accountScopeOf(session) === accountScope;
  refuseUnless(isOwn, '账号已变化，请在当前账号重新准备任务');
  // Throws for an entry whose id isn't valid, before anything is built.
  const poseKey = poseEntryKey(pose);
  // Counts from 1 to 100, while the index below runs from 0 to 99: a batch has at most 100
  // pictures, and all may be of one piece.
  refuseUnless(isWholeNumber(garmentOutputNumber, 1, 100), '服装生成序号无效');
  const names = [id, batchId, outputDir, model.localAssetId, model.name, garment.localAssetId, garment.name];
  // Text of blanks counts as missing. The name of the pose isn't asked for here, as the title has
  // words to stand in for it.
  const isComplete = names.every((name) => name.trim() !== '') && isWholeNumber(index, 0, 99);
  refuseUnless(isComplete, '本批模特、服装或姿势信息不完整');
  const imageModel = settings.model;
  refuseUnless(isOutfitModel(imageModel), '请选择普通生图支持的模型');
  // Trimmed once here, so the words that are counted are the ones that are sent.
  const prompt = settings.prompt.trim();
  checkPrompt(prompt, `提示词最多 ${poseGenerationPromptMaxCharacters} 字，请缩短后重试`);

  // The prompt names them by their place.
  const uploads = [model.upload, garment.upload, input.poseUpload];
  const urls = uploads.map(({ url }) => url);
  // Each address is checked on both roads, since `urls` is part of each record.
  for (const url of urls) assertUsableReferenceUrl(url);
  const isNewer = isOnNewerRoad(imageModel);
  if (isNewer) {
    // One missing or blank asset id refuses the picture. Leaving it out would shift the numbers
    // that the prompt relies on.
    const areNamed = uploads.every(({ assetId }) => assetId?.trim());
    refuseUnless(areNamed, '参考图片上传信息不完整，请重新准备后生成');
  } else assertReferenceUrlsFresh(urls);
  // The aspect ratio of the record comes from model, resolution and ratio checked together, not
  // straight from the settings.
  const { aspectRatio } = validateOutfitSelection(imageModel, settings.resolution, settings.ratio);

  // Index 4 of batch 'b' gives a title that begins with 05 and the job id b:4. Of the pose either
  // the asset id or the template id is written down, depending on its source, and numbers are
  // stored as text.
  return pictureTaskRecord({
    id,
    batchId,
    page: 'pose_generation',
    workspace: '姿势参考生图',
    title: [String(index + 1).padStart(2, '0'), garment.name, pose.name || '姿势参考'].join(' · '),
    accountScope,
    businessMode: input.businessMode,
    session,
    outputDir,
    settings: { ...settings, model: imageModel },
    aspectRatio,
    prompt: poseReferencePromptPreamble + prompt,
    orderedThing: orderedPicture(input.businessMode, settings, model.localAssetId, garment.localAssetId),
    urls,
    place: index,
    batchTime: input.batchTime,
    ...(isNewer && { imageRefs: uploads.map(({ assetId = '' }) => ({ role: 'reference_image', asset_id: assetId })) }),
    details: {
      poseGenerationJobId: `${batchId}:${index}`,
      poseGenerationReferenceVersion: isNewer ? '3.5' : '3',
      poseGenerationPoseKey: poseKey,
      ...(pose.source === 'custom'
        ? { poseSource: 'custom', poseCustomAssetId: pose.assetId }
        : { poseSource: 'system', poseTemplateId: String(pose.templateId) }),
      poseTemplateName: pose.name,
      poseModelAssetId: model.localAssetId,
      poseModelName: model.name,
      poseGarmentAssetId: garment.localAssetId,
      poseGarmentName: garment.name,
      poseGarmentOutputNumber: String(garmentOutputNumber),
      poseOrder: input.order,
      generationDraftKey: batchId,
    },
  });
}

/**
 * Takes the words as they were typed: it trims by itself. The caller words the message for a
 * prompt that is too long.
 */
export function checkPrompt(prompt: string, tooLong: string): void {
  refuseUnless(prompt.trim() !== '', '请填写提示词');
  // Blanks and line breaks around the words use up none of the room.
  refuseUnless(characterCount(prompt.trim()) <= poseGenerationPromptMaxCharacters, tooLong);
}
