/*
 * Draws the page for one product from a single `show` object: the fields and the dock stand in the
 * settings, the photos beside them. The fields, the dock and the result wall are given parts of
 * that object, so what is ordered, what is pending and what is said come from one state. In the
 * domestic mode each photo task is also matched with its comment card. The dock gathers folder,
 * pending requests, messages and price around the button that starts or continues the order.
 */
import { useMemo } from 'react';
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { PendingRequests } from '../../forms/pending-requests.tsx';
import { PriceText } from '../../forms/price-text.tsx';
import { TutorialVideoButton } from '../../forms/tutorial-video-button.tsx';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Button, Message, Tag, WorkMessage, WorkPage, WorkSettings } from '../../ui/index.ts';
import { BuyerShowCommentBox } from './comment-box.tsx';
import { hasComment } from './comment-cards.ts';
import { BuyerShowResultWall } from './result-wall.tsx';
import { ShowFields } from './show-fields.tsx';
import { type BuyerShow, useBuyerShow } from './use-buyer-show.ts';

type BuyerShowPageProps = Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient' | 'session'>;

/** Four photos of a product as its buyers might have taken them, at home with a comment to go with them. */
export function BuyerShowPage({ title, ...page }: BuyerShowPageProps) {
  const { businessMode } = page;
  const show = useBuyerShow(page);
  const { workflow, comments, cards } = show;
  // Decides on both the comment fields and the comments beside the photos. In another mode `false`
  // is spread into the result wall, which adds no props at all.
  const hasComments = businessMode === 'domestic';
  // Rebuilt only when the cards or the comment actions change, so the result wall gets the same
  // two functions across other renders, such as those caused by typing in the form.
  const besidePhotos = useMemo(() => {
    // A task without a card gives `undefined`, which both functions below pass on, so `hasComment`
    // and the comment box must accept it.
    const cardOf = ({ id }: { id: string }) => cards.find(({ generationTaskId }) => generationTaskId === id);
    return {
      hasComment: (task: StoredGenerationTask) => hasComment(cardOf(task)),
      renderComment: (task: StoredGenerationTask) => (
        <BuyerShowCommentBox
          card={cardOf(task)}
          onCopy={(card) => void comments.copyBuyerShowComment(card)}
          onBodyChange={comments.edit}
        />
      ),
    };
  }, [cards, comments]);
  return (
    <WorkPage
      title={title}
      status={<Tag>Ombrix3.5</Tag>}
      actions={<TutorialVideoButton page="buyer_show" />}
      settings={
        <WorkSettings
          aria-label="买家秀参数"
          locked={workflow.busy}
          fields={<ShowFields show={show} hasComments={hasComments} />}
          dock={<ShowDock show={show} isSignedIn={Boolean(page.session?.access_token)} />}
        />
      }
    >
      <section aria-label="买家秀结果">
        <BuyerShowResultWall
          apiClient={page.apiClient}
          businessMode={businessMode}
          page="buyer_show"
          busy={workflow.busy}
          onSaveOriginal={show.saveOriginal}
          {...(hasComments && besidePhotos)}
        />
      </section>
    </WorkPage>
  );
}

/** What is going on, where the photos go, and the button that costs points. */
function ShowDock({ show, isSignedIn }: { show: BuyerShow; isSignedIn: boolean }) {
  const { workflow, outputDir, said, sentText, isUnfinished, canGenerate } = show;
  const { capability, busy, pending } = workflow;
  // An empty price label also falls back to the general sentence, as `||` is used and not `??`.
  const price = capability.priceLabel || '消耗以服务端报价为准';
  // The button isn't disabled while busy, so that its busy text shows; otherwise `canGenerate`
  // decides. If there is a `sentText`, it takes the place of the price, which mentions the
  // separate charge for a comment only when one is wanted. Connecting again is offered only to a
  // signed-in seller, when the capability isn't available.
  return (
    <>
      <OutputFolderRow
        folder={outputDir}
        action="选择目录"
        chooseLabel="选择目录"
        disabled={busy}
        onChoose={show.chooseFolder}
      />
      <PendingRequests requests={pending} busy={busy} onCancel={() => void workflow.cancelPending()} />
      <WorkMessage message={publicText(said.message)} hasFailed={said.hasFailed} />
      <OwnThingsLine things={show.things} own={show.own} unit="项" />
      <Button
        kind="spend"
        size="l"
        wide
        busy={busy && '正在处理'}
        disabled={!busy && !canGenerate}
        onClick={() => void show.generate()}
      >
        {isUnfinished ? '继续生成' : '生成 4 张买家秀'}
      </Button>
      {capability.available ? (
        <p className="hint">
          {sentText || <PriceText>{`${price}${show.withComment ? ' · 评语另计点数' : ''}`}</PriceText>}
        </p>
      ) : (
        <Message
          bare
          action={
            isSignedIn && (
              <Button kind="quiet" size="xs" onClick={() => void workflow.refreshCapability()}>
                重试连接
              </Button>
            )
          }
        >
          {capability.message}
        </Message>
      )}
    </>
  );
}
