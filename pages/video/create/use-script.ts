import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { SmartScriptApplication } from '../../forms/workspace-page.ts';
import type { VideoModel } from '../models/video-model.ts';
import { draftOfScript, leftOutOfScript, type VideoDraft } from './video-draft.ts';

export interface ScriptInputs {
  smartScriptApplication: SmartScriptApplication | undefined;
  onSmartScriptApplied: (id: number) => void;
}

/** Takes over a script that the director desk has left, once, and tells what the model can't take of it. */
export function useScript(
  { smartScriptApplication: script, onSmartScriptApplied }: ScriptInputs,
  model: VideoModel | undefined,
  setDraft: (draft: VideoDraft) => void,
  tell: (leftOut: string) => void,
): void {
  const [account] = useState(currentAccountScope);
  const appliedId = useRef(0);
  const isReady = model !== undefined;

  const apply = useEffectEvent((application: SmartScriptApplication) => {
    if (!model || application.id === appliedId.current || !isAccountScopeCurrent(account)) return;
    appliedId.current = application.id;
    setDraft(draftOfScript({ modelId: model.id }, application));
    tell(leftOutOfScript(model, application));
    onSmartScriptApplied(application.id);
  });
  useEffect(() => {
    if (script && isReady) apply(script);
  }, [script, isReady]);
}
