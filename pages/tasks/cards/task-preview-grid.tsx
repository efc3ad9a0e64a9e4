import { Check, ClockAlert, ImageOff, Minus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { CardStage, Picture, PictureGrid, Progress } from '../../ui/index.ts';
import type { TaskPreviewMode } from './card-images.ts';

type TaskStateBadgeProps = {
  failed: boolean;
  completed: boolean;
  cancelled?: boolean;
  /** Nothing turns while the seller is waited for. */
  waiting?: boolean;
  progress: number;
  pendingLabel?: string | undefined;
};

/** Stands where the picture will be. */
export function TaskStateBadge({ failedLabel = '生成失败', ...props }: TaskStateBadgeProps & { failedLabel?: string }) {
  const { failed, completed, cancelled, waiting, progress, pendingLabel } = props;
  const icon =
    (failed && ImageOff) || (completed && Check) || (cancelled && Minus) || (waiting && ClockAlert) || undefined;
  return (
    <CardStage icon={icon} failed={failed}>
      {pendingLabel || (failed ? failedLabel : `${progress}%`)}
    </CardStage>
  );
}

type TaskProgressBarProps = { failed: boolean; completed: boolean; progress?: number | undefined };

export function TaskProgressBar({ failed, completed, progress }: TaskProgressBarProps) {
  return <Progress aria-label="生成进度" value={progress} state={failed ? 'fail' : completed ? 'done' : 'run'} />;
}

type TaskPreviewGridProps = TaskStateBadgeProps & {
  mode: TaskPreviewMode;
  images: readonly string[];
  slotCount: number;
  taskTitle?: string | undefined;
  /** Shown in the square in place of an image. */
  singleSquareContent?: ReactNode;
  className?: string;
  onOpen: (index: number) => void;
  onImageContextMenu?: ((image: string) => void) | undefined;
};

const brokenText = '图片加载失败';

/** The results of a task as its card shows them: the first one whole, or up to four small ones. */
export function TaskPreviewGrid(props: TaskPreviewGridProps) {
  const { mode, images, slotCount, taskTitle = '', singleSquareContent, className, onOpen, onImageContextMenu } = props;
  const { failed, completed, cancelled, waiting, progress, pendingLabel } = props;
  const [broken, setBroken] = useState<ReadonlySet<string>>(new Set());
  const name = `${taskTitle || '任务'}结果`;

  const slot = (index: number, label: string, failedLabel?: string) => {
    const image = images[index];
    if (!image || broken.has(image)) {
      const state = { completed, cancelled, waiting, progress, failedLabel };
      const isBroken = image !== undefined;
      return (
        <TaskStateBadge {...state} failed={failed || isBroken} pendingLabel={isBroken ? brokenText : pendingLabel} />
      );
    }
    return (
      <Picture alt={label} onOpen={() => onOpen(index)} onMenu={() => onImageContextMenu?.(image)}>
        <img
          src={image}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          onError={() => setBroken((earlier) => new Set(earlier).add(image))}
        />
      </Picture>
    );
  };

  if (mode === 'single-square') return <div className={className}>{singleSquareContent ?? slot(0, name)}</div>;
  return (
    <div className={className}>
      <PictureGrid>
        {Array.from({ length: slotCount }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a slot is its place
          <div key={index}>{slot(index, `${name}${index + 1}`, '失败')}</div>
        ))}
      </PictureGrid>
    </div>
  );
}
