import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { leftOutOfScript } from '../../forms/film-settings.ts';
import type { SmartScriptApplication } from '../../forms/workspace-page.ts';
import type { VideoModel } from '../models/video-model.ts';
import { draftOfScript, materialsFor, type VideoDraft } from './video-draft.ts';

export interface ScriptInputs {
  smartScriptApplication: SmartScriptApplication | undefined;
  onSmartScriptApplied: (id: number) => void;
}

/** Takes over a script that the director desk has left, once, and tells what of it and of the form doesn't go with it. */
export function useScript(
  { smartScriptApplication: script, onSmartScriptApplied }: ScriptInputs,
  model: VideoModel | undefined,
  [draft, setDraft]: readonly [VideoDraft, (draft: VideoDraft) => void],
  tell: (text: string) => void,
): void {
  const [account] = useState(currentAccountScope);
  const appliedId = useRef(0);
  const isReady = model !== undefined;

  const apply = useEffectEvent((application: SmartScriptApplication) => {
    if (!model || application.id === appliedId.current || !isAccountScopeCurrent(account)) return;
    appliedId.current = application.id;
    const hasKept = application.imageRefs.length === 0 && materialsFor(model, draft).length > 0;
    setDraft(draftOfScript({ ...draft, modelId: model.id }, application));
    const texts = [hasKept && '脚本没有参考图，已保留原有素材，请确认是同一商品', leftOutOfScript(model, application)];
    tell(texts.filter(Boolean).join('；'));
    onSmartScriptApplied(application.id);
  });
  useEffect(() => {
    if (script && isReady) apply(script);
  }, [script, isReady]);
}
