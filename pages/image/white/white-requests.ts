/*
 * Turns a white-background order into one request for each photo, for either road. `recordsOf`
 * makes the part that both roads store, including the request id that later goes into the body as
 * well. The older road returns tasks whose bodies are made on demand, upload included. The newer
 * road uploads everything first and returns only when all the requests are built.
 */
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { serverBusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { buildGenerationV2Body } from '../../core/contracts/generation-v2/request/canonical-body.ts';
import { imageModelDisplayName } from '../../core/contracts/image-models/catalogue.ts';
import { multiImageRequestForFamily } from '../../core/contracts/multi-image/request-bodies.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { fileBaseName, safeFolderName } from '../../core/tasks/file-names.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { newOlderTask, type OlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { fieldsOfPress, type ImageOrder } from '../image-order.ts';
import { hasFixedTier, whiteBackgroundPrompt, whiteUploadConcurrency } from './white-background.ts';
import { whiteWords } from './white-words.ts';

/**
 * Four characters long, so 76 are left for the photo's own name. It closes the title as well as
 * the file name.
 */
const ending = '_白底图';
/** The host cuts names at 80 characters, and the ending has to stay. */
const longestName = 80 - ending.length;

export interface WhiteForm {
  photos: readonly File[];
  requirements: string;
  model: string;
  tier: string;
}

export interface WhiteOrder extends WhiteForm, ImageOrder {}

/** What both roads note about a photo. */
function recordsOf(order: WhiteOrder, prefix: string) {
  const { session, photos, model, tier } = order;
  const shared = fieldsOfPress(order);
  // The ids are made here, once for each photo, with its place counted from 1 in the prefix:
  // `white-1`, `white-2`. Body and record must carry the same id, so neither road makes another.
  return photos.map((photo, index) => {
    // The title keeps this name whole. For the file it is cleaned and then cut by code points
    // through the spread, so a character outside the basic plane isn't split in half.
    const name = fileBaseName(photo.name);
    return {
      photo,
      own: {
        ...shared,
        id: makeClientRequestId(`${prefix}-${index + 1}`, session),
        page: 'white',
        workspace: '白底图',
        title: `${name}${ending}`,
        saveAs: { baseName: `${[...safeFolderName(name, '白底图')].slice(0, longestName).join('')}${ending}` },
        selectedClientModel: model,
        targetOutputSize: tier,
        details: { 模型: imageModelDisplayName(model), 比例: '1:1', 分辨率: tier },
      },
    };
  });
}

async function uploadPhoto({ apiClient }: WhiteOrder, photo: File, refusal: string): Promise<string> {
  const [address] = await uploadFiles(apiClient, [photo], 'product');
  // An upload may come back with an empty list. The photo is then refused here with the words of
  // its road, and past this line the address is known to be a string.
  refuseUnless(address !== undefined, refusal);
  return address;
}

/** One request of the older road for each photo, which is uploaded when its turn comes. */
export function olderWhiteRequests(order: WhiteOrder): OlderTask[] {
  return recordsOf(order, 'white').map(({ photo, own }) => ({
    task: newOlderTask({ ...own, progress: 15, status: '上传商品图', message: '正在上传商品图' }),
    // A function, so that nothing is uploaded until the task's turn; a failed upload then concerns
    // this photo's task.
    body: async () => olderWhiteBody(order, own.id, await uploadPhoto(order, photo, '素材上传失败，请稍后重试')),
    words: whiteWords,
  }));
}

/** The brand models know white backgrounds as a kind of work; the others draw them like any picture. */
export function olderWhiteBody(
  { businessMode, model, tier, requirements }: Pick<WhiteOrder, 'businessMode' | 'model' | 'tier' | 'requirements'>,
  clientRequestId: string,
  address: string,
): Fields {
  const prompt = whiteBackgroundPrompt(requirements);
  // At 4K, `image_gpt` goes on with 4K in the general picture body, while a model with a fixed
  // size falls through to the body below, where `tier` isn't used.
  if (!hasFixedTier(model)) {
    // Every model other than `image_gpt` that gets here is sent as nano, so a new family needs its
    // own case.
    const modelFamily = model === 'image_gpt' ? 'gpt' : 'nano';
    const picture = { sizeTier: tier, aspectRatio: '1:1', outputCount: 1, userRequirements: prompt, urls: [address] };
    return multiImageRequestForFamily({ ...picture, modelFamily, businessMode, clientRequestId });
  }
  return {
    model,
    business_mode: businessMode,
    workspace: 'white_bg',
    output_count: 1,
    client_request_id: clientRequestId,
    prompt,
    urls: [address],
    size: '2K',
    resolution: '2K',
    aspectRatio: '1:1',
  };
}

/** All photos are uploaded before the first request is written down: where one fails, nothing is sent. */
export async function newerWhiteRequests(
  order: WhiteOrder,
  generationDraftKey: string,
): Promise<PendingImageRequest[]> {
  // Noted before the first upload, to compare with the account that is current later on.
  const account = currentAccountScope();
  const request = async ({ photo, own }: ReturnType<typeof recordsOf>[number]) => {
    // The upload is awaited while the argument is being put together, so the body isn't built for
    // a photo without an address.
    const body = buildGenerationV2Body(
      {
        model: 'image_gpt_2_5',
        business_mode: serverBusinessMode(order.businessMode),
        workspace: 'white_bg',
        client_request_id: own.id,
        prompt: whiteBackgroundPrompt(order.requirements),
        output_count: 1,
        aspect_ratio: '1:1',
        resolution: order.tier,
        image_refs: [{ role: 'reference_image', url: await uploadPhoto(order, photo, '商品图上传失败，尚未提交生成') }],
      },
      'quote',
    );
    // Replaces the size that `recordsOf` noted with one that also names the ratio, and adds the
    // draft key to the record's details.
    const details = { ...own.details, 分辨率: `${order.tier} · ${body.aspectRatio}`, generationDraftKey };
    return newPendingRequest(body, { ...own, details });
  };
  // `sendNewer` pairs the results with the photos' keys by place, so they have to come back in the
  // order of the photos.
  return runWithConcurrency(recordsOf(order, 'white-gpt25'), request, {
    concurrency: whiteUploadConcurrency,
    // Refuses once the account has changed, so that photos picked under one account don't become
    // requests of another.
    assertCurrent: () => refuseUnless(isAccountScopeCurrent(account), '账号已切换，原操作已停止'),
  });
}
