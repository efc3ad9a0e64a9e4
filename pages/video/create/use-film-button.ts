/*
 * Takes a press of the generate button from the first checks to the submitted order. `press`
 * checks the draft against the model shown, has the offer read again, and stops with a notice if
 * the two differ; otherwise it uploads the materials, builds the request and hands a task to
 * `orderFilm`. `isSending` keeps further presses out meanwhile, and `release` frees it together
 * with the stage and the upload marks. The account is noted at the start and compared again after
 * the waits, since the seller may have signed out.
 */
import { useRef, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { newOlderTask } from '../../core/tasks/older-requests/older-task.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { workspaceLabelForTemplate } from '../../forms/templates/workspace-labels.ts';
import { useNotice } from '../../forms/use-notice.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { uploadMaterials } from '../materials/upload-material.ts';
import type { VideoModel } from '../models/video-model.ts';
import { orderFilm } from '../order-film.ts';
import { draftFault, filmRequest, submitFilm, withQuote } from './film-request.ts';
import { filmSignature, materialsFor, orderedFilm, settingsOf, type VideoDraft } from './video-draft.ts';

type FilmButtonInputs = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'businessMode'> & {
  onTaskSettled: () => void;
};

interface FilmForm {
  model: VideoModel | undefined;
  draft: VideoDraft;
  outputDir: string;
  estimatedPoints: string;
}

/** What the seller gets of the model, and for how much. */
const offerText = (model: VideoModel, draft: VideoDraft) =>
  JSON.stringify([model.pointsPerSecond, filmSignature(model, draft)]);

/** Nothing leaves before every material has arrived, and one press makes one request. */
export function useFilmButton(
  { apiClient, session, businessMode, onTaskSettled }: FilmButtonInputs,
  choices: Pick<FilmForm, 'draft' | 'outputDir'> & {
    /** Why the model can't be used: what a press has said of it ends when that changes. */
    closed: string;
  },
) {
  // A ref and not state: it changes at once, so a second click before the next render is turned
  // away too.
  const isSending = useRef(false);
  /** What the button says while it works. */
  const [stage, setStage] = useState<'' | '准备中' | '上传中' | '提交中'>('');
  const [uploading, setUploading] = useState<ReadonlySet<string>>(new Set());
  const notice = useNotice(choices);
  const release = () => {
    isSending.current = false;
    setStage('');
    setUploading(new Set());
  };

  /** `readOffer` asks what the service offers now: the page may have read it days ago. */
  async function press(
    { model: shown, draft, outputDir, estimatedPoints }: FilmForm,
    readOffer: (shown: VideoModel) => Promise<{ offered: VideoModel; isSameQuote: boolean }>,
  ) {
    if (isSending.current) return;
    const account = currentAccountScope();
    isSending.current = true;
    const tell = notice.press();
    try {
      // A refusal is thrown, so the `catch` below both shows its text and releases the button.
      refuseUnless(Boolean(session?.access_token), '请先登录后再生成视频');
      const actorUserId = session?.actor_user_id ?? 0;
      refuseUnless(shown !== undefined, '请先选择视频模型');
      const fault = draftFault(shown, draft);
      refuseUnless(fault === '', fault);
      setStage('准备中');
      const { offered: model, isSameQuote } = await readOffer(shown);
      if (!isAccountScopeCurrent(account)) return release();
      // Checked a second time against the model as offered now, which may have been closed since
      // the page read it.
      const closed = draftFault(model, draft);
      refuseUnless(closed === '', closed);
      // The draft is the same on both sides, so a difference comes from the model alone. At 1
      // point a second shown and 2 offered the texts differ although the film is the same; if the
      // only length goes from 5 to 8 seconds, the film itself differs.
      if (!isSameQuote || offerText(model, draft) !== offerText(shown, draft)) {
        tell('价格或规格已更新，请确认后再次生成', false, { fields: 'all' });
        return release();
      }
      setStage('上传中');
      const chosen = materialsFor(model, draft);
      // Holds the ids still on their way. Each arrival takes its own id out of the latest set, so
      // uploads that finish close together don't undo each other.
      setUploading(new Set(chosen.map(({ id }) => id)));
      const materials = await uploadMaterials(apiClient, chosen, ({ id: arrived }) =>
        setUploading((left) => new Set([...left].filter((id) => id !== arrived))),
      );
      // The service may have given addresses that it doesn't take itself.
      const unfit = draftFault(model, draft, materials);
      refuseUnless(unfit === '', unfit);
      setStage('提交中');
      // One id serves both the request and the task, which ties the two together.
      const clientRequestId = makeClientRequestId(`${businessMode}-video`, session);
      const request = filmRequest({ model, draft, materials, clientRequestId, businessMode });
      const isNewer = model.family === 'h3';
      const body = isNewer ? await withQuote(apiClient, request) : request;
      // The uploads and the quote take time, so the account is compared once more before a task is
      // made in its name.
      if (!isAccountScopeCurrent(account)) return;

      const own = { businessMode, page: 'video', outputDir, saveAs: { baseName: `${businessMode}_video` } } as const;
      const task = newOlderTask({
        ...own,
        id: clientRequestId,
        workspace: workspaceLabelForTemplate('video', businessMode),
        title: '视频生成',
        status: '提交任务',
        outputCount: '1',
        operator: session?.actor_user_name || '当前账号',
        selectedClientModel: model.id,
        estimatedPoints,
        details: {
          model: model.label,
          seconds: String(settingsOf(model, draft).duration),
          photo: chosen.find(({ kind }) => kind === 'image')?.name ?? '',
          orderedThing: orderedFilm(businessMode, model, draft),
        },
      });
      // Not awaited: the button is free again as soon as `onAnswered` fires, while `onTaskSettled`
      // waits for the whole order.
      void orderFilm(apiClient, {
        task,
        body,
        submit: (payload, onBody) => submitFilm(apiClient, model, payload, { onBody, actorUserId }),
        ...(isNewer && { route: 'v2' }),
        onAnswered: release,
        // Only failures reach the notice beside the button; other messages are dropped here.
        tell: (message, hasFailed, about) => hasFailed && tell(message, hasFailed, about),
      }).then(onTaskSettled);
    } catch (error) {
      tell(messageForSeller(error, '视频生成失败，请稍后重试'), true);
      release();
    }
  }

  return { press, stage, uploading, notice };
}
