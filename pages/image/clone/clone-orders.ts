/*
 * Turns one press of the clone form into requests, one for each reference picture, all with the
 * same product. The older path returns tasks at once and leaves uploading to their body functions.
 * The newer path uploads the product, then the references, and builds its requests from the
 * returned addresses. In both, the id of a record is also the client request id in its body, so
 * the two must be made together.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import type { PendingImageRequest } from '../../core/tasks/image-requests/pending-request.ts';
import { newPendingRequest } from '../../core/tasks/ledger-record.ts';
import { newOlderTask, type OlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { cloneDetails, summaryDetails } from '../../core/tasks/store/clone-summary.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { workspaceLabelForTemplate } from '../../forms/templates/workspace-labels.ts';
import { fieldsOfPress, type ImageOrder } from '../image-order.ts';
import { newerCloneRequest, olderCloneRequest } from './clone-requests.ts';
import { cloneWords } from './clone-words.ts';

export const page = 'hot_clone';

export interface CloneOrder extends ImageOrder {
  title: string;
  product: File;
  /** The best-sellers. Each becomes a picture of the product. */
  references: readonly File[];
  ratio: string;
  /**
   * Sent by the newer path alone; the older body has a fixed 2K.
   */
  tier: string;
  requirements: string;
}

function sharedFields(order: CloneOrder) {
  const { businessMode, title } = order;
  const workspace = workspaceLabelForTemplate(page, businessMode);
  return { ...fieldsOfPress(order), page, workspace, title, saveAs: { baseName: `${businessMode}_${page}` } };
}

/**
 * A task id means the service has accepted the job, so the text warns against generating again.
 * Without one, the text says that nothing was submitted.
 */
const unwritten = (taskId?: string) =>
  taskId
    ? `已受理复刻任务的恢复记录未能保存，请保留任务编号 ${taskId} 并联系支持；不要重新生成`
    : '无法保存复刻任务恢复记录，本次未提交；请检查本地存储后重试';

/** One request of the 3.0 model for each best-seller. Several have a record that sums them up. */
export function olderCloneOrder(order: CloneOrder): { requests: OlderTask[]; summary?: StoredGenerationTask } {
  const { apiClient, session, businessMode, title, product, references } = order;
  const count = references.length;
  const shared = { ...sharedFields(order), selectedClientModel: 'image_gpt' };
  const started = { status: '上传素材', progress: 20, message: `已读取 ${count + 1} 个文件` } as const;
  const isSplit = count > 1;
  // With one reference this is the id of the request itself. With several it belongs to the
  // summary, and each clone gets its own id and points back here through its details: three
  // references make four ids.
  const summaryId = makeClientRequestId(`${businessMode}-${page}`, session);

  // Keeps the promise rather than the address, so bodies that run at the same time share one
  // upload of the product.
  let uploadedProduct: Promise<string> | undefined;
  const productAddress = () => {
    uploadedProduct ??= uploadPicture(apiClient, product, 'product');
    return uploadedProduct;
  };
  const requests = references.map((file, position): OlderTask => {
    // Ids, titles and the place in the body count from 1, while cloneDetails takes the position
    // from 0.
    const index = position + 1;
    const id = isSplit ? makeClientRequestId(`${businessMode}-${page}-${index}`, session) : summaryId;
    const own = isSplit && { title: `${title} · 图片 ${index}`, details: cloneDetails(summaryId, position) };
    const body = async () => {
      const [address, reference] = await Promise.all([productAddress(), uploadPicture(apiClient, file, 'reference')]);
      const request = { ...order, clientRequestId: id, product: address, reference };
      return olderCloneRequest(request, { index, count });
    };
    // The order of the spreads matters: own comes after shared, so its numbered title replaces the
    // common one. For a single clone own is false and adds nothing.
    return { task: newOlderTask({ ...shared, ...started, ...own, id }), body, words: cloneWords(count), unwritten };
  });
  if (!isSplit) return { requests };
  const summary = { ...shared, ...started, id: summaryId, outputCount: String(count), details: summaryDetails };
  return { requests, summary };
}

/** All pictures are uploaded before the first request is written down: where one fails, nothing is sent. */
export async function newerCloneRequests(
  order: CloneOrder,
  generationDraftKey: string,
): Promise<PendingImageRequest[]> {
  const { apiClient, session, title, product, references, ratio, tier } = order;
  // Taken before the first upload and compared after each one, so addresses obtained under one
  // account aren't used in requests after a switch to another.
  const account = currentAccountScope();
  const upload = async (files: readonly File[], role: string) => {
    const addresses = await uploadFiles(apiClient, files, role);
    refuseUnless(isAccountScopeCurrent(account), '账号或复刻参数已变化，请重新确认');
    // Addresses are matched to files by position and each reference address becomes a request, so
    // a short reply would lose a clone unnoticed.
    refuseUnless(addresses.length === files.length, '复刻素材上传未完整返回，请检查后重试');
    return addresses;
  };
  // The default merely satisfies the type: upload has already refused a reply without exactly one
  // address.
  const [productAddress = ''] = await upload([product], 'product');
  const addresses = await upload(references, 'reference');
  const shared = sharedFields(order);
  return addresses.map((reference, position) => {
    const clientRequestId = makeClientRequestId(`hot-clone-gpt25-${position + 1}`, session);
    const body = newerCloneRequest({ ...order, clientRequestId, product: productAddress, reference }, tier);
    // Read from the finished body, so the record shows the size that is really sent.
    const size = String(body.aspectRatio);
    return newPendingRequest(body, {
      ...shared,
      id: clientRequestId,
      title: `${title} · ${position + 1}`,
      targetOutputSize: size,
      details: { generationDraftKey, 模型: 'Ombrix3.5', 比例: ratio, 分辨率: `${tier} · ${size}` },
    });
  });
}

async function uploadPicture(apiClient: ApiClient, file: File, role: string): Promise<string> {
  const [address] = await uploadFiles(apiClient, [file], role);
  refuseUnless(address !== undefined, '复刻素材上传未完整返回，请检查后重试');
  return address;
}
