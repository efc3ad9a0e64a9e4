import { Copy } from 'lucide-react';
import { WrittenTextArea } from '../../forms/written-text-area.tsx';
import { Button, Message } from '../../ui/index.ts';
import type { BuyerShowCommentCard } from './comment-cards.ts';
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
  return (
    <div className={s.comment}>
      <WrittenTextArea
        aria-label="买家秀评语"
        value={body}
        readOnly={!card}
        placeholder={placeholders[status]}
        onChange={(text) => card && onBodyChange(card.id, text)}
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
