import { Copy } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { Button, Message, TextArea } from '../../ui/index.ts';
import { type BuyerShowCommentCard, withComment } from './comment-cards.ts';
import s from './result-wall.module.css';

const placeholders = { submitting: '正在生成评语…', failed: '评语生成失败', succeeded: '暂无评语' };

type BuyerShowCommentBoxProps = {
  /** Absent: no comment was asked for, or it is gone with an earlier start of the program. */
  card: BuyerShowCommentCard | undefined;
  onCopy: (card: BuyerShowCommentCard) => void;
  onBodyChange: (id: string, body: string) => void;
};

/** The comment that goes with four photos. The seller checks and edits it before it goes anywhere. */
export function BuyerShowCommentBox({ card, onCopy, onBodyChange }: BuyerShowCommentBoxProps) {
  const { status = 'succeeded', body = '', message = '', actionMessage = '' } = card ?? {};
  const isEmpty = body.trim() === '';
  const area = useOwnCursor();
  /** The input method gives its text only at its end, and knows nothing of a comment that has come since. */
  const composedOn = useRef<string>(undefined);

  function edit({ id }: BuyerShowCommentCard, text: string): void {
    const before = composedOn.current ?? body;
    composedOn.current = undefined;
    onBodyChange(id, withComment(text, body.slice(before.length).trim()));
  }

  return (
    <div className={s.comment}>
      <TextArea
        ref={area}
        aria-label="买家秀评语"
        value={body}
        readOnly={!card}
        placeholder={placeholders[status]}
        onCompositionStart={() => {
          composedOn.current = body;
        }}
        onChange={(text) => card && edit(card, text)}
      />
      <div className={s.copy}>
        <Button size="xs" icon={Copy} disabled={isEmpty} onClick={() => card && onCopy(card)}>
          一键复制
        </Button>
        <span role="status" className="hint">
          {actionMessage || (status === 'succeeded' && isEmpty && message)}
        </span>
      </div>
      {status === 'failed' && (
        <Message bare tone="danger">
          {message}
        </Message>
      )}
    </div>
  );
}

/** Text that comes in below doesn't take the cursor along. */
function useOwnCursor() {
  const area = useRef<HTMLTextAreaElement>(null);
  const place = area.current?.selectionEnd;
  useLayoutEffect(() => {
    if (place !== undefined && area.current?.selectionEnd !== place) area.current?.setSelectionRange(place, place);
  });
  return area;
}
