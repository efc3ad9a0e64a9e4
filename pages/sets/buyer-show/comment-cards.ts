import { createStore } from 'zustand/vanilla';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { copyByAnyMeans } from '../../core/base/copy-text.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { withWritten } from '../../forms/written-text.ts';
import { buyerShowCommentErrorText, requestBuyerComment } from './buyer-comment.ts';
import type { ShowTexts } from './show-choices.ts';

export interface BuyerShowCommentCard {
  id: string;
  /** The photos that it goes with. */
  generationTaskId: string;
  thing: string;
  status: 'submitting' | 'succeeded' | 'failed';
  /** As the seller has edited it. */
  body: string;
  /** Whoever empties it writes it anew. */
  hadText: boolean;
  message: string;
  taskId: string;
  chargedPoints: string;
  /** What became of the last copy. */
  actionMessage: string;
}

/** There is one, or it is on its way. */
export const hasComment = (card: BuyerShowCommentCard | undefined): boolean =>
  card !== undefined && (card.hadText || card.status === 'submitting');

/** The comments of a page. They are gone with it: whoever wants to keep one copies it. */
export function createBuyerComments(apiClient: Pick<ApiClient, 'generateContentPackage'>) {
  const account = currentAccountScope();
  const cards = createStore<readonly BuyerShowCommentCard[]>(() => []);
  /** What is still to be asked for, by the photos' request. */
  const commentSources = new Map<string, [thing: string, texts: ShowTexts]>();

  function change(id: string, changes: Partial<BuyerShowCommentCard>): void {
    if (!isAccountScopeCurrent(account)) return;
    const changed = (card: BuyerShowCommentCard) => {
      const { body, hadText } = { ...card, ...changes };
      return { ...card, ...changes, hadText: hadText || body.trim() !== '' };
    };
    cards.setState((known) => known.map((card) => (card.id === id ? changed(card) : card)), true);
  }

  async function generateBuyerShowComment(generationTaskId: string, thing: string, texts: ShowTexts): Promise<void> {
    if (!isAccountScopeCurrent(account)) return;
    const id = makeClientRequestId('domestic-buyer-show-comment');
    const nothingYet = { body: '', hadText: false, taskId: '', chargedPoints: '', actionMessage: '' };
    const card = { id, generationTaskId, thing, status: 'submitting', message: '正在生成评语', ...nothingYet } as const;
    cards.setState((known) => [card, ...known], true);
    try {
      const { body: comment, ...charge } = await requestBuyerComment(apiClient, id, texts);
      const typed = cards.getState().find((known) => known.id === id)?.body ?? '';
      const message = comment ? '评语已生成' : '服务端未返回评语正文';
      change(id, { status: 'succeeded', ...charge, body: withWritten(typed, comment), message });
    } catch (error) {
      change(id, { status: 'failed', message: buyerShowCommentErrorText(error) });
    }
  }

  return {
    cards,

    /** A comment will be asked for once the service has taken the request for the photos. */
    want: (generationTaskId: string, thing: string, texts: ShowTexts) =>
      void commentSources.set(generationTaskId, [thing, texts]),

    /** The seller has changed his mind before the request for the photos left. */
    forgo: (generationTaskId: string) => void commentSources.delete(generationTaskId),

    /** Told again with every later query of the photos. */
    photosAccepted(generationTaskId: string): void {
      const source = commentSources.get(generationTaskId);
      if (!source) return;
      commentSources.delete(generationTaskId);
      void generateBuyerShowComment(generationTaskId, ...source);
    },

    edit: (id: string, body: string) => change(id, { body }),

    async copyBuyerShowComment({ id, body }: BuyerShowCommentCard): Promise<void> {
      const text = body.trim();
      const isCopied = text !== '' && (await copyByAnyMeans(text));
      const failure = text ? '复制失败，请手动选择文本' : '暂无可复制内容';
      change(id, { actionMessage: isCopied ? '评语已复制' : failure });
    },
  };
}
