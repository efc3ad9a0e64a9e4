import type { ReactNode } from 'react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { publicTaskCode } from '../../core/tasks/public-texts.ts';
import { taskCardState } from '../../tasks/cards/card-state.ts';
import { Badge, ButtonRow, Card, Message, Picture, PictureGrid } from '../../ui/index.ts';
import s from './result-wall.module.css';

/** A buyer show as its wall shows it. */
export interface WallEntry {
  task: StoredGenerationTask;
  /** Always four places. */
  images: readonly (string | undefined)[];
  /** What became of the last press on it. */
  outcome: string;
  actions: ReactNode;
  /** Counted from 1. */
  onOpen: (position: number) => void;
}

type PhotosProps = Pick<WallEntry, 'images' | 'onOpen'> & {
  /** The longest side that one can have, in pixels of the screen; absent on a card. */
  longestSide?: number;
};

function Photos({ images, onOpen, longestSide }: PhotosProps) {
  return images.map((image, index) => (
    <Picture
      // biome-ignore lint/suspicious/noArrayIndexKey: a photo is its place
      key={index}
      className={s.photo}
      src={image && smallPreviewAddress(image, longestSide)}
      alt={`查看买家秀第 ${index + 1} 张`}
      {...(image && { onOpen: () => onOpen(index + 1) })}
    />
  ));
}

/** Nothing where the badge says as much. */
function reasonOf(task: StoredGenerationTask): string {
  const { failureText, statusText } = taskCardState(task);
  return failureText === statusText ? '' : failureText;
}

function StateBadge({ task }: { task: StoredGenerationTask }) {
  const { badge, statusText } = taskCardState(task);
  return (
    <Badge state={badge} bare>
      {statusText}
    </Badge>
  );
}

/** Four photos in a row with their comment beside them; two rows of two where the page is narrow. */
export function ShowRow({ task, images, outcome, actions, onOpen, comment }: WallEntry & { comment: ReactNode }) {
  const reason = reasonOf(task);
  // The picture that the photos were cut from may have come in another size than ordered.
  const remark = reason || task.details?.裁切提示;
  // Four side by side, each higher than wide by a third, grow with the window.
  const longestSide = Math.ceil((screen.width * devicePixelRatio) / 3);
  return (
    <li className={s.show} data-commented={comment ? true : undefined}>
      <div className={s.title}>
        <b className="cut">{task.title}</b>
        {task.taskId && <span className="hint">{publicTaskCode(task.taskId)}</span>}
        <StateBadge task={task} />
        <ButtonRow>{actions}</ButtonRow>
      </div>
      <div className={s.photos}>
        <Message bare tone={reason ? 'danger' : undefined}>
          {remark}
        </Message>
        <Message bare>{outcome}</Message>
        <Photos images={images} onOpen={onOpen} longestSide={longestSide} />
      </div>
      {comment}
    </li>
  );
}

export function ShowCard({ task, images, outcome, actions, onOpen }: WallEntry) {
  const { needsSeller, failed } = taskCardState(task);
  return (
    <Card
      title={task.title ?? ''}
      picture={
        <PictureGrid>
          <Photos images={images} onOpen={onOpen} />
        </PictureGrid>
      }
      badge={<StateBadge task={task} />}
      actions={actions}
      waiting={needsSeller}
      error={reasonOf(task)}
      outcome={outcome}
    >
      {!failed && task.details?.裁切提示 && <p>{task.details.裁切提示}</p>}
    </Card>
  );
}
