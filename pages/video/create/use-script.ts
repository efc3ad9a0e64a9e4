/*
 * Brings a script into the draft of the video page. The effect starts `apply` once there is both a
 * script and a model; `mayReplace` then decides, with a dialog if need be, whether the words in
 * the form may go. `appliedId` keeps one script from being applied twice, and `lastText` remembers
 * the words that came from a script. The script is reported as dealt with even when the seller
 * declines.
 */
import { type Dispatch, type SetStateAction, useEffect, useEffectEvent, useRef, useState } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { pageTasks } from '../../core/tasks/store/page-tasks.ts';
import { leftOutOfScript } from '../../forms/film-settings.ts';
import type { SmartScriptApplication, WorkspacePageProps } from '../../forms/workspace-page.ts';
import { useConfirm } from '../../ui/index.ts';
import type { Material } from '../materials/material.ts';
import type { VideoModel } from '../models/video-model.ts';
import { draftOfScript, materialsFor, type VideoDraft } from './video-draft.ts';

const isPicture = ({ kind }: Material) => kind === 'image';

export interface ScriptInputs extends Pick<WorkspacePageProps, 'businessMode'> {
  smartScriptApplication: SmartScriptApplication | undefined;
  onSmartScriptApplied: (id: number) => void;
}

/**
 * Takes over a script that the director desk has left, once, and tells what of it and of the form doesn't go with it. Words
 * that the seller has nowhere else give way to it only when he agrees.
 */
export function useScript(
  { businessMode, smartScriptApplication: script, onSmartScriptApplied }: ScriptInputs,
  model: VideoModel | undefined,
  [draft, setDraft]: readonly [VideoDraft, Dispatch<SetStateAction<VideoDraft>>],
  tell: (text: string) => void,
): void {
  // Fixed at the first render, so a script that turns up after a change of account is ignored.
  const [account] = useState(currentAccountScope);
  const confirm = useConfirm();
  const appliedId = useRef(0);
  const lastText = useRef('');
  const isReady = model !== undefined;

  async function mayReplace({ imageRefs }: SmartScriptApplication): Promise<boolean> {
    const text = draft.prompt.trim();
    const isOrdered = pageTasks('video', businessMode).some(
      ({ regenerateRequest }) => regenerateRequest?.payload.prompt === text,
    );
    // No question when nothing would be lost: the field is empty, still holds the last script
    // unchanged, or holds words that a task on this page keeps in its request.
    if (text === '' || text === lastText.current.trim() || isOrdered) return true;
    const losesPictures = imageRefs.length > 0 && draft.materials.some(isPicture);
    const body = `${losesPictures ? '提示词和图片' : '提示词'}会换成脚本的内容。`;
    return confirm({ title: '替换已填写的提示词？', body, action: '替换', danger: true });
  }

  const apply = useEffectEvent(async (application: SmartScriptApplication) => {
    if (!model || application.id === appliedId.current || !isAccountScopeCurrent(account)) return;
    // Set before the dialog is awaited; otherwise a second run with the same script could ask
    // again while the question is open.
    appliedId.current = application.id;
    if (!(await mayReplace(application))) return onSmartScriptApplied(application.id);
    lastText.current = application.scriptText;
    setDraft((current) => draftOfScript({ ...current, modelId: model.id }, application));
    // Judged by what this model would really film: a reference video that it doesn't take isn't
    // mentioned as kept.
    const filmed = materialsFor(model, draftOfScript(draft, application));
    const keepsPictures = application.imageRefs.length === 0 && filmed.some(isPicture);
    const texts = [
      keepsPictures && '脚本没有参考图，已保留原有素材，请确认是同一商品',
      !filmed.every(isPicture) && '已保留原有的参考视频和音频，请确认仍要使用',
      leftOutOfScript(model, application),
    ];
    tell(texts.filter(Boolean).join('；'));
    onSmartScriptApplied(application.id);
  });
  // Depends on whether there is a model, not on which one, so choosing another model doesn't run
  // this again.
  useEffect(() => {
    if (script && isReady) void apply(script);
  }, [script, isReady]);
}
