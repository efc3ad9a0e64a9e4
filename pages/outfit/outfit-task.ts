/*
 * Turns a pair, its two uploaded addresses and the settings into a stored task for the batch page.
 * The checks come first and throw the sentence of the first one that fails, so no record is made
 * from a changed account, a mismatched pair or a choice that the model doesn't offer. The key from
 * orderedOutfit goes into the record and leaves out the batch and the variant, so the same piece
 * and model with equal market, requirements and ratio give the same key in a later round.
 */
import { accountScopeOf, currentAccountScope } from '../core/base/account-scope.ts';
import type { BusinessMode } from '../core/base/business-mode.ts';
import type { LoginSession } from '../core/base/login-session.ts';
import type { StoredGenerationTask } from '../core/base/stored-generation-task.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { parseWebAddress } from '../core/contracts/web-address.ts';
import { thingKey } from '../core/tasks/store/own-things.ts';
import { isOutfitModel, type OutfitParameters, validateOutfitSelection } from './outfit-models.ts';
import { outfitPrompt } from './outfit-prompt.ts';
import { type OutfitItem, type OutfitPair, outfitPairId } from './pairs.ts';
import { pictureTaskRecord } from './task-record.ts';

export interface OutfitSettings extends OutfitParameters {
  requirements: string;
}

/** A piece of clothing on a model, in whatever round. */
export const orderedOutfit = (
  market: BusinessMode,
  { requirements, ratio }: OutfitSettings,
  { garmentId, modelId }: Pick<OutfitPair, 'garmentId' | 'modelId'>,
): string => thingKey('outfit_batch', market, [garmentId, modelId], requirements, ratio);

interface OutfitTaskInput {
  id: string;
  batchId: string;
  pair: OutfitPair;
  garment: OutfitItem;
  model: OutfitItem;
  garmentUrl: string;
  modelUrl: string;
  businessMode: BusinessMode;
  session: LoginSession;
  settings: OutfitSettings;
  /** The place of the picture in its batch: neighbours move differently. */
  motionIndex?: number;
  /** When the batch was made. */
  batchTime?: number;
  outputDir: string;
}

/** The request that puts a model into a piece of clothing. */
export function buildOutfitTaskRecord(input: OutfitTaskInput): StoredGenerationTask {
  const { id, batchId, pair, garment, model, settings, session, outputDir, motionIndex = 0, batchTime } = input;
  const { accountScope } = currentAccountScope();
  // An empty scope is refused by itself, as two empty scopes would otherwise count as the same
  // account.
  const isOwn = accountScope !== '' && accountScopeOf(session) === accountScope;
  refuseUnless(isOwn, '账号已变化，请在当前登录账号重新准备换装任务');
  refuseUnless(id.trim() !== '' && batchId.trim() !== '', '换装请求和批次标识不能为空');
  refuseUnless(outputDir.trim() !== '', '请先选择保存目录');
  // The pair and the two items arrive separately, so a pair made before the materials changed is
  // caught here.
  const fits = pair.id.trim() !== '' && pair.garmentId === garment.id && pair.modelId === model.id;
  refuseUnless(fits, '配对素材已变化，请重新确认服装和模特');
  // Called for its check alone: it throws when the id of the piece or the model is blank.
  outfitPairId(garment.id, model.id);
  // An empty choice becomes this model. The record below stores the filled-in name, not the empty
  // one.
  const imageModel = settings.model || 'image_gpt_2_5';
  refuseUnless(isOutfitModel(imageModel), '请选择换装流程支持的模型');
  const { aspectRatio } = validateOutfitSelection(imageModel, settings.resolution, settings.ratio);
  // The model goes before the piece, and the record's references keep this order.
  const urls = [input.modelUrl, input.garmentUrl];
  refuseUnless(urls.every(isUploadAddress), '换装素材地址无效，请重新上传');

  return pictureTaskRecord({
    id,
    batchId,
    page: 'outfit_batch',
    workspace: '批量换装',
    title: `${garment.name} · ${model.name}`,
    accountScope,
    businessMode: input.businessMode,
    session,
    outputDir,
    settings: { ...settings, model: imageModel },
    aspectRatio,
    prompt: outfitPrompt({ batchId, motionIndex, requirements: settings.requirements }),
    orderedThing: orderedOutfit(input.businessMode, settings, pair),
    urls,
    place: motionIndex,
    batchTime,
    details: {
      outfitPairId: pair.id,
      outfitGarmentId: garment.id,
      outfitModelId: model.id,
      outfitGarmentName: garment.name,
      outfitModelName: model.name,
      分辨率: `${settings.resolution} · ${aspectRatio}`,
    },
  });
}

const isUploadAddress = (url: string) =>
  parseWebAddress(url, { secure: true, written: /^\S(?:.*\S)?$/s }) !== undefined;
