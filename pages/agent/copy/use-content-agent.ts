/*
 * Keeps the draft of a script or note and runs its order: check, send, then store the result and
 * say how it went. The notice is tied to the draft, and submit reports through the function it got
 * at the press. A failure that brings nothing changes the message but not the text already shown.
 */
import { useState } from 'react';
import { customerMessage } from '../../core/api/error-texts/customer-message.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { paidText } from '../../core/tasks/paid-text.ts';
import { useNotice } from '../../forms/use-notice.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { type ContentAgentDraft, defaultContentDraft } from './content-draft.ts';
import { type ContentAgentResult, contentAgentResultText, requestContentPackage } from './content-package.ts';

/** Whether the draft says what is to be written, and about what. */
export function missingContent({ productName, category, sellingPoints, requirement }: ContentAgentDraft): string {
  if (!productName.trim() && !category.trim()) return '请填写商品名称或商品类目';
  return sellingPoints.trim() || requirement.trim() ? '' : '请填写核心卖点或内容需求';
}

/** What the page says about a reply, and whether that tells of a failure. */
export function outcomeOf({ hasFailed, rawMessage }: Pick<ContentAgentResult, 'hasFailed' | 'rawMessage'>) {
  // Used only when the reply has no words of its own.
  const plainWords = hasFailed ? '文案生成失败' : '内容已生成';
  return { message: rawMessage ? customerMessage(rawMessage) : plainWords, hasFailed };
}

export function useContentAgent({ apiClient, session }: Pick<WorkspacePageProps, 'apiClient' | 'session'>) {
  const [draft, setDraft] = useState(defaultContentDraft);
  /** Stays until the next one is there: both are paid for. Its kind is that with which it was ordered. */
  const [result, setResult] = useState<ContentAgentResult & Pick<ContentAgentDraft, 'kind'>>();
  const [busy, setBusy] = useState(false);
  const notice = useNotice(draft);

  async function submit() {
    // Stops a second order, which would be charged separately, while one is under way.
    if (busy) return;
    // The login is checked first; without it the draft isn't looked at.
    const refusal = session?.access_token ? missingContent(draft) : '请先登录后再提交内容任务';
    const tell = notice.press();
    if (refusal) {
      tell(refusal, true);
      return;
    }
    setBusy(true);
    try {
      const made = await paidText(requestContentPackage(apiClient, draft));
      const isEmpty = made.hasFailed && contentAgentResultText(made) === '';
      // An empty failure gives way to an earlier result, but is stored when there is none. The
      // kind comes from the draft as it was at the press, so changing the select during the wait
      // doesn't relabel the text.
      setResult((earlier) => (isEmpty && earlier ? earlier : { ...made, kind: draft.kind }));
      const { message, hasFailed } = outcomeOf(made);
      tell(message, hasFailed);
    } catch (error) {
      tell(messageForSeller(error), true);
    } finally {
      // Runs after success and failure alike; otherwise one lost reply would lock the button.
      setBusy(false);
    }
  }

  return {
    draft,
    // Merges into the current draft, so several patches before a render don't undo each other.
    patchDraft: (changes: Partial<ContentAgentDraft>) => setDraft((current) => ({ ...current, ...changes })),
    result,
    busy,
    notice,
    submit,
  };
}
