/*
 * Holds the form of the buyer show page and turns a press into a request for photos, with a
 * comment beside it if wanted. Each render derives a draft key from the form, and that key finds
 * the pending tasks of the same draft: one already sent blocks another press, and one not yet sent
 * is taken up again. `generate` checks the form and gives the workflow a function that uploads the
 * photos and builds the request. The workflow's events then come back to the comment store and the
 * notice. Changes to the form or the folder go through `change` and `chooseFolder`, which
 * invalidate the quote first.
 */
import { useCallback, useRef, useState, useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { isAt } from '../../core/base/task-states.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { draftHasSentTask, draftSignature, fileSignature, sentDraftText } from '../../core/tasks/draft-keys.ts';
import { unsentOfDraft } from '../../core/tasks/image-requests/pending-request.ts';
import { formChanged, isToldHereAlone } from '../../core/tasks/notice.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { byThing, thingsOfPress } from '../../core/tasks/store/own-things.ts';
import { ownThings, watchGenerationTasks } from '../../core/tasks/store/task-store.ts';
import { uploadFiles } from '../../core/tasks/uploads/upload-files.ts';
import { isTierOpen, tierOption } from '../../forms/fields/tier-and-ratio.ts';
import { useNotice } from '../../forms/use-notice.ts';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { buildBuyerShowRequest, thingOfShow } from './buyer-show-request.ts';
import { useBuyerShowWorkflow } from './buyer-show-workflow.ts';
import { createBuyerComments } from './comment-cards.ts';
import type { SaveOriginal } from './save-show-again.ts';
import { firstChoices, nameFault, type ShowChoices, type ShowTexts, trimmedTexts } from './show-choices.ts';
import { uploadShowPhotos } from './upload-photos.ts';

const page = 'buyer_show';

interface BuyerShowForm extends ShowChoices, ShowTexts {
  product?: File | undefined;
  /** Of a buyer. */
  reference?: File | undefined;
}

/** The comment that goes with these photos. It is paid for apart. */
const commentOf = (photos: string) => `${photos} comment`;

const emptyForm: BuyerShowForm = { ...firstChoices, productName: '', category: '', scene: '' };

/** The form of the page for one product, and the work that its button starts. */
export function useBuyerShow({ apiClient, session, businessMode }: BuyerShowPageInputs) {
  const [form, setForm] = useState(emptyForm);
  // The mode is read at the first render only; a later change of `businessMode` leaves the
  // seller's choice alone.
  const [withComment, setWithComment] = useState(businessMode === 'domestic');
  const [outputDir, chooseOutputDir] = useToolOutputDir(page, { apiClient, businessMode });
  const notice = useNotice({ ...form, outputDir });
  // Made once for the mounted page. A store made at each render would lose the cards and the
  // wishes filed in it.
  const [comments] = useState(() => createBuyerComments(apiClient));
  const cards = useStore(comments.cards);
  // React compares what `ownThings` gives by identity, so it has to return the same value until
  // the tasks change.
  const photosMade = useSyncExternalStore(watchGenerationTasks, ownThings);
  // A ref and not state, so that `build` reads the current number after its uploads and not the
  // number of its own render.
  const draftRevisionRef = useRef(0);
  const workflow = useBuyerShowWorkflow({
    ...{ apiClient, session, businessMode, page, draftRevisionRef },
    onEvent({ task, state }) {
      // `build` files the wish for a comment under the request's id, and this tells the store that
      // the photos of that task were taken on.
      if (state === 'accepted' || state === 'result_ready') comments.photosAccepted(task.id);
    },
    onPreview(task) {
      const { id, message, details } = task;
      // With a remark X the message reads "已保存 4 张买家秀；X"; without one nothing follows the count.
      const remark = details?.裁切提示 ? `；${details.裁切提示}` : '';
      if (isAt(task, 'saved', 'partly')) {
        notice.tell(`已保存 4 张买家秀${remark}`, false, { tasks: [id], fields: 'all' });
      }
      if (isAt(task, 'unsaved')) notice.tell(message || '图片已生成，请重新保存', true, { tasks: [id] });
    },
  });
  const { capability, pending, busy } = workflow;

  const trimmed = trimmedTexts(form);
  // The trimmed texts are spread last and win, so a space after the product's name does not make
  // another draft.
  const { product, reference, productName, category, scene, ratio, resolution, ...rest } = { ...form, ...trimmed };
  // Fields not named here or above end up in `others`, so a choice added to the form still reaches
  // the draft key.
  const { strength, requirePerson, regenerateModel, style, ...others } = rest;
  const values = [
    ...[page, businessMode, fileSignature(product), fileSignature(reference), productName, category, scene],
    ...[strength, requirePerson, regenerateModel, style, ratio, resolution],
  ];
  // The folder is not part of the key: choosing another one does not turn a sent draft into a new
  // one.
  const draftKey = draftSignature(values, others);
  // While a press is running its requests are not offered as unfinished work.
  const unsent = busy ? [] : unsentOfDraft(pending, draftKey);
  const isSent = draftHasSentTask(pending, draftKey);
  const tier = tierOption(capability, resolution);
  // Stays empty while the tier is unknown; `isTierOpen` then decides alone.
  const ratioFault = tier && !tier.ratioOptions.some(({ value }) => value === ratio) ? '当前档位不支持此比例' : '';
  const isOpen = isTierOpen(capability, resolution) && ratioFault === '';
  const isUnfinished = unsent.length > 0;
  // A missing photo, name or folder does not count here, so the button can still be pressed and
  // `fault` says what is missing.
  const canGenerate = !isSent && isOpen && Boolean(session?.access_token);
  const nextPhotos = thingsOfPress(unsent, [thingOfShow({ ...form, page, businessMode })]);
  // A failed comment is not something the seller has. Each other card counts as one picture.
  const commentsMade = cards.flatMap(({ thing, status }) => (status === 'failed' ? [] : { thing, pictures: 1 }));

  /** Why the form can't be sent; '' when it can. */
  function fault(): string {
    // The first reason found is the one told: without a login and without a photo, the seller
    // reads about the login.
    if (!session?.access_token) return '请先登录';
    if (!product) return '请上传商品图';
    if (nameFault(form)) return nameFault(form);
    if (!outputDir.trim()) return '请选择保存目录';
    return isOpen ? '' : tier?.disabledReason || ratioFault || capability.message;
  }

  async function generate() {
    if (busy || isSent) return;
    const reason = fault();
    notice.press()(reason, true);
    // `fault` has refused a missing product already; the second test lets the type checker know
    // that `product` is a File inside `build`.
    if (reason || !product) return;
    // A request that was prepared before goes as it is, but a comment costs points of its own.
    if (!withComment) for (const { id } of unsent) comments.forgo(id);
    // Read at the press, so that a change of account during the uploads can be noticed.
    const account = currentAccountScope();
    const build = async () => {
      const revision = draftRevisionRef.current;
      // Handed to the uploads as well, so that they can stop as soon as the account or the form is
      // no longer the one that was pressed.
      const assertWanted = () => {
        const isWanted = isAccountScopeCurrent(account) && draftRevisionRef.current === revision;
        refuseUnless(isWanted, '账号或参数已变化，尚未提交', formChanged);
      };
      const photos = { product, reference };
      const options = { upload: uploadFiles, assertWanted, missing: '素材上传未完成，请重试' };
      // Comes before the id and the wish for a comment, so a failed upload leaves neither behind.
      const addresses = await uploadShowPhotos(apiClient, photos, options);
      const id = makeClientRequestId(`${businessMode}-buyer-show-v2`, session);
      const request = buildBuyerShowRequest({ ...form, ...addresses, id, page, businessMode, session, outputDir });
      const { details = {} } = request;
      // The name is built by the same `commentOf` that fills `things` below, so a comment made
      // here is found again as owned.
      if (withComment) comments.want(id, commentOf(details.orderedThing ?? ''), form);
      // The key of the press travels with the request, so that later renders can match its task to
      // the form.
      return [{ ...request, details: { ...details, generationDraftKey: draftKey } }];
    };
    await workflow.beginQuote(build, { draftKey });
  }

  // Taken out of their objects so that the callback depends on the functions themselves.
  const { selectTask, saveSelected } = workflow;
  const { tell } = notice;
  /** The workflow itself says how that went. */
  const saveOriginal = useCallback<SaveOriginal>(
    async (task, images) => {
      // The task has to be selected first, because `saveSelected` takes no argument and works on
      // the selection.
      selectTask(task, images);
      await saveSelected();
      tell('');
    },
    [selectTask, saveSelected, tell],
  );

  // `said` is the notice if it has a message that is a failure or is not told by the workflow
  // alone; otherwise the workflow speaks.
  return {
    ...{ form, withComment, setWithComment, outputDir, comments, cards, workflow, ratioFault, generate },
    ...{ isUnfinished, canGenerate },
    sentText: sentDraftText(pending, draftKey),
    /** What the next press makes, and what the seller has of it. */
    things: withComment ? [...nextPhotos, ...nextPhotos.map(commentOf)] : nextPhotos,
    own: new Map([...photosMade, ...byThing(commentsMade)]),
    said: notice.message && (notice.hasFailed || !isToldHereAlone(workflow)) ? notice : workflow,

    change(changes: Partial<BuyerShowForm>) {
      workflow.invalidateQuote();
      // Builds on the latest form, so two changes before the next render are both kept.
      setForm((known) => ({ ...known, ...changes }));
    },

    chooseFolder(folder: string) {
      // The request carries the folder, so a quote made for the old one no longer fits.
      workflow.invalidateQuote();
      chooseOutputDir(folder);
    },

    saveOriginal,
  };
}

type BuyerShowPageInputs = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'>;
export type BuyerShow = ReturnType<typeof useBuyerShow>;
