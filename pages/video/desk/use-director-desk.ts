import { useRef, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { paidText } from '../../core/tasks/paid-text.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { withoutAddress } from '../../core/tasks/uploads/upload-files.ts';
import { useNotice } from '../../forms/use-notice.ts';
import type { DirectorScript, ScriptPicture, WorkspacePageProps } from '../../forms/workspace-page.ts';
import type { DirectorRequest } from '../director-request.ts';
import { forgetUploads, type UploadedMaterial, uploadMaterials } from '../materials/upload-material.ts';
import { type DeskForm, holdsMore, openingForm, pictureName, pictureWarning } from './desk-form.ts';
import {
  reasonWithoutScripts,
  scriptReferences,
  scriptRequest,
  scriptsOfReply,
  type VideoScript,
} from './video-scripts.ts';

type DeskInputs = Pick<WorkspacePageProps, 'apiClient' | 'session'> & {
  businessMode: BusinessMode;
  request: DirectorRequest;
  /** The request for scripts has reached its end, so points may have been charged. */
  onTaskSettled?: (() => void) | undefined;
  onApply: (
    scriptText: DirectorScript['scriptText'],
    imageRefs: DirectorScript['imageRefs'],
    settings: DirectorScript['settings'],
  ) => void;
};

/** What one press has brought, and the pictures that it speaks of: the form may have others by now. */
interface Written {
  scripts: readonly VideoScript[];
  pictures: readonly UploadedMaterial[];
}

/** The form of the desk, its scripts, and the one that is chosen. */
export function useDirectorDesk({ apiClient, session, businessMode, request, onTaskSettled, onApply }: DeskInputs) {
  const [opened] = useState(() => openingForm(request));
  const [form, setForm] = useState(opened);
  /** The newest first. All of it is paid for. */
  const [written, setWritten] = useState<readonly Written[]>([]);
  /** An object of its own for each press, also on the one that is ticked already. */
  const [choice, setChoice] = useState({ id: '' });
  const chosenId = choice.id;
  const [isWriting, setIsWriting] = useState(false);
  const isSending = useRef(false);
  /** Beside the button that writes, and below the heading of the scripts. */
  const failure = useNotice(form);
  const refusal = useNotice({ chosenId, written });
  const isChosen = ({ id }: VideoScript) => id === chosenId;
  const source = written.find(({ scripts }) => scripts.some(isChosen));
  const chosen = source?.scripts.find(isChosen);

  async function write() {
    if (isSending.current) return;
    const account = currentAccountScope();
    isSending.current = true;
    setIsWriting(true);
    const tell = failure.press();
    try {
      refuseUnless(Boolean(session?.access_token), '请先登录后再生成脚本');
      refuseUnless(form.prompt.trim() !== '', '请填写想拍什么');
      const uploaded = await uploadMaterials(apiClient, form.pictures);
      if (!isAccountScopeCurrent(account)) return;
      const references = scriptReferences(uploaded);
      const areNamed = references.length === uploaded.length;
      if (!areNamed) forgetUploads(apiClient, form.pictures);
      refuseUnless(areNamed, withoutAddress);
      const own = { clientRequestId: makeClientRequestId('video-script', session), businessMode };
      const writing = apiClient.generateVideoScript(scriptRequest(form, references, own)).finally(onTaskSettled);
      const reply = await paidText(writing);
      if (!isAccountScopeCurrent(account)) return;
      const scripts = scriptsOfReply(reply);
      refuseUnless(scripts.length > 0, reasonWithoutScripts(reply));
      setWritten((earlier) => [{ scripts, pictures: uploaded }, ...earlier]);
      // What he has ticked meanwhile stays.
      setChoice((current) => (current === choice ? { id: scripts[0]?.id ?? '' } : current));
    } catch (error) {
      tell(messageForSeller(error, '脚本生成失败，请稍后重试'), true);
    } finally {
      isSending.current = false;
      setIsWriting(false);
    }
  }

  /** Whether the script was handed over. */
  function apply(): boolean {
    if (!source || !chosen) refusal.tell('请先选择一个脚本', true);
    else if (!chosen.settings) refusal.tell('该脚本缺少视频参数，无法应用，请选择其他脚本或重新生成', true);
    else {
      onApply(chosen.text, source.pictures.map(scriptPicture), chosen.settings);
      return true;
    }
    return false;
  }

  return {
    form,
    /** With text or pictures that only the desk has. */
    isFilled: holdsMore(form, opened),
    change: (changes: Partial<DeskForm>) => setForm((current) => ({ ...current, ...changes })),
    written,
    /** While scripts are written, none can be applied. */
    pictureWarning: source && !isWriting ? pictureWarning(form.pictures, source.pictures) : '',
    chosenId,
    choose: (id: string) => setChoice({ id }),
    isWriting,
    failure: failure.message,
    refusal: refusal.message,
    write,
    apply,
  };
}

export type DirectorDeskWork = ReturnType<typeof useDirectorDesk>;

const scriptPicture = ({ url, assetId }: UploadedMaterial, index: number): ScriptPicture => ({
  placeholder: pictureName(index),
  url,
  ...(assetId && { asset_id: assetId }),
});
