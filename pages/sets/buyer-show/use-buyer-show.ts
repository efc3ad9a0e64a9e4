import { useRef, useState } from 'react';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { draftHasSentTask, draftSignature, fileSignature, sentDraftText } from '../../core/tasks/draft-keys.ts';
import { unsentOfDraft } from '../../core/tasks/image-requests/pending-request.ts';
import type { ImageRequestEvent, ImageRequestState } from '../../core/tasks/image-requests/request-events.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { isTierOpen, tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { buildBuyerShowRequest } from './buyer-show-request.ts';
import { useBuyerShowWorkflow } from './buyer-show-workflow.ts';
import { createBuyerComments } from './comment-cards.ts';
import { firstChoices, nameFault, type ShowChoices, type ShowTexts } from './show-choices.ts';
import { uploadShowPhotos } from './upload-photos.ts';

const page = 'buyer_show';

interface BuyerShowForm extends ShowChoices, ShowTexts {
  product?: File | undefined;
  /** Of a buyer. */
  reference?: File | undefined;
}

const emptyForm: BuyerShowForm = { ...firstChoices, productName: '', category: '', scene: '' };

/** `about`: the request that it speaks of. */
const nothingToSay = { message: '', hasFailed: false, about: '' };

/** Steps of a request that the seller should hear of. */
const toldStates: readonly ImageRequestState[] = [
  'unknown',
  'query_paused',
  'quote_changed',
  'terminal_failed',
  'rejected',
];
const endsWithout: readonly ImageRequestState[] = ['terminal_failed', 'rejected'];

/** The form of the page for one product, and the work that its button starts. */
export function useBuyerShow({ apiClient, session, businessMode }: BuyerShowPageInputs) {
  const [form, setForm] = useState(emptyForm);
  const [withComment, setWithComment] = useState(businessMode === 'domestic');
  const [outputDir, chooseOutputDir] = useToolOutputDir(page, businessMode);
  const [notice, setNotice] = useState(nothingToSay);
  /** What the workflow said of the form as it was. */
  const [pastMessage, setPastMessage] = useState('');
  const [comments] = useState(() => createBuyerComments(apiClient));
  const draftRevisionRef = useRef(0);
  const workflow = useBuyerShowWorkflow({
    ...{ apiClient, session, businessMode, page, draftRevisionRef },
    onEvent: hear,
    onPreview({ status, message, details }) {
      const remark = details?.裁切提示 ? `；${details.裁切提示}` : '';
      if (status === '已完成' || status === '部分完成') tell(`已保存 4 张买家秀${remark}`);
      if (status === '保存失败') tell(message || '图片已生成，请重新保存', true);
    },
  });
  const { capability, pending, busy } = workflow;

  const tell = (message: string, hasFailed = false, about = '') => setNotice({ message, hasFailed, about });

  function hear({ task, state, message, response }: ImageRequestEvent) {
    if (state === 'accepted' || state === 'result_ready') {
      comments.photosAccepted(task.id);
      // Other requests are asked about every few seconds, and what was said of this one may still hold.
      setNotice((known) => (known.about === task.id ? nothingToSay : known));
    }
    if (toldStates.includes(state) || response?.status === 'needs_review') {
      tell(message || task.message || '正在恢复连接', endsWithout.includes(state), task.id);
    }
  }

  const { product, reference, productName, category, scene, ratio, resolution } = form;
  const draftKey = draftSignature([
    ...[page, businessMode, fileSignature(product), fileSignature(reference), productName, category, scene],
    ...[form.strength, form.requirePerson, form.regenerateModel, form.style, ratio, resolution],
  ]);
  const unsent = busy ? [] : unsentOfDraft(pending, draftKey);
  const isSent = draftHasSentTask(pending, draftKey);
  const tier = tierOption(capability, resolution);
  const ratioFault = tier && !tier.ratioOptions.some(({ value }) => value === ratio) ? '当前档位不支持此比例' : '';
  const isOpen = isTierOpen(capability, resolution) && ratioFault === '';

  // Once the request is with the service, the line below the button speaks of it.
  const isOld = workflow.message === pastMessage || (isSent && !workflow.hasFailed);

  /** Whatever was being prepared for the form as it was isn't sent. */
  function formChanged() {
    workflow.invalidateQuote();
    setNotice(nothingToSay);
    setPastMessage(workflow.message);
  }

  /** Why the form can't be sent; '' when it can. */
  function fault(): string {
    if (!session?.access_token) return '请先登录';
    if (!product) return '请上传商品图';
    if (nameFault(form)) return nameFault(form);
    if (!outputDir.trim()) return '请选择保存目录';
    return isOpen ? '' : tier?.disabledReason || ratioFault || capability.message;
  }

  async function generate() {
    if (busy || isSent) return;
    const reason = fault();
    tell(reason, true);
    if (reason || !product) return;
    setPastMessage('');
    // A request that was prepared before goes as it is, but a comment costs points of its own.
    if (!withComment) for (const { id } of unsent) comments.forgo(id);
    const account = currentAccountScope();
    const build = async () => {
      const revision = draftRevisionRef.current;
      const assertWanted = () => {
        const isWanted = isAccountScopeCurrent(account) && draftRevisionRef.current === revision;
        refuseUnless(isWanted, '账号或参数已变化，尚未提交');
      };
      const photos = { product, reference };
      const options = { upload: uploadFiles, assertWanted, missing: '素材上传未完成，请重试' };
      const addresses = await uploadShowPhotos(apiClient, photos, options);
      const id = makeClientRequestId(`${businessMode}-buyer-show-v2`, session);
      const request = buildBuyerShowRequest({ ...form, ...addresses, id, page, businessMode, session, outputDir });
      if (withComment) comments.want(id, form);
      return [{ ...request, details: { ...request.details, generationDraftKey: draftKey } }];
    };
    await workflow.beginQuote(build, { draftKey });
  }

  return {
    ...{ form, withComment, setWithComment, outputDir, comments, workflow, ratioFault, generate },
    sentText: sentDraftText(pending, draftKey),
    isUnfinished: unsent.length > 0,
    canGenerate: !isSent && isOpen && Boolean(session?.access_token),
    message: publicText(notice.message || (isOld ? '' : workflow.message)),
    hasFailed: notice.message ? notice.hasFailed : workflow.hasFailed,

    change(changes: Partial<BuyerShowForm>) {
      formChanged();
      setForm((known) => ({ ...known, ...changes }));
    },

    chooseFolder(folder: string) {
      formChanged();
      for (const { id } of unsent) workflow.changeFolder(id, folder);
      chooseOutputDir(folder);
    },

    /** The workflow itself says how that went. */
    async saveOriginal(task: StoredGenerationTask, images: readonly string[]) {
      setPastMessage('');
      workflow.selectTask(task, images);
      await workflow.saveSelected();
      setNotice(nothingToSay);
    },
  };
}

type BuyerShowPageInputs = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>;
export type BuyerShow = ReturnType<typeof useBuyerShow>;
