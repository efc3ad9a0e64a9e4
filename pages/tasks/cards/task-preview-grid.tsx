/*
 * Draws the results of a task inside its card. The mode picks one large square or a grid, and both
 * fill their places through the same slot function. A place with an image gets a Result; one
 * without gets a TaskStateBadge telling how the task stands. A Result whose image does not load
 * turns into that badge too, drawn as failed.
 */
import { Check, ClockAlert, ImageOff, Minus } from 'lucide-react';
import type { ReactNode } from 'react';
import { smallPreviewAddress } from '../../../bridge/small-previews.ts';
import { isSavedFile } from '../../forms/assets/read-asset.ts';
import { CardStage, Picture, PictureGrid, Progress, useBroken } from '../../ui/index.ts';
import type { TaskPreviewMode } from './card-images.ts';
import { filesMissing } from './missing-files.ts';

type TaskStateBadgeProps = {
  failed: boolean;
  completed: boolean;
  cancelled?: boolean;
  /** Nothing turns while the seller is waited for. */
  waiting?: boolean;
  progress: number;
  /**
   * Replaces the text of the badge, even that of a failed task. An empty one counts as not given.
   */
  pendingLabel?: string | undefined;
};

/** Stands where the picture will be. */
export function TaskStateBadge({ failedLabel = '生成失败', ...props }: TaskStateBadgeProps & { failedLabel?: string }) {
  const { failed, completed, cancelled, waiting, progress, pendingLabel } = props;
  // The first flag that holds decides, so a failed task shows the failure icon even if it also
  // counts as completed. While the task simply runs there is no icon, only the percentage.
  const icon =
    (failed && ImageOff) || (completed && Check) || (cancelled && Minus) || (waiting && ClockAlert) || undefined;
  return (
    <CardStage icon={icon} failed={failed}>
      {pendingLabel || (failed ? failedLabel : `${progress}%`)}
    </CardStage>
  );
}

type TaskProgressBarProps = { failed: boolean; completed: boolean; progress?: number | undefined };

/**
 * Failure wins over completion here as well.
 */
export function TaskProgressBar({ failed, completed, progress }: TaskProgressBarProps) {
  return <Progress aria-label="生成进度" value={progress} state={failed ? 'fail' : completed ? 'done' : 'run'} />;
}

type TaskPreviewGridProps = TaskStateBadgeProps & {
  mode: TaskPreviewMode;
  images: readonly string[];
  /**
   * May exceed the number of images: four slots with two images show two pictures and two badges.
   */
  slotCount: number;
  taskTitle?: string | undefined;
  /** Shown in the square in place of an image. */
  singleSquareContent?: ReactNode;
  className?: string;
  onOpen: (index: number) => void;
  onImageContextMenu?: ((image: string) => void) | undefined;
};

/** The results of a task as its card shows them: the first one whole, or up to four small ones. */
export function TaskPreviewGrid(props: TaskPreviewGridProps) {
  const { mode, images, slotCount, taskTitle = '', singleSquareContent, className, onOpen, onImageContextMenu } = props;
  const { failed, completed, cancelled, waiting, progress, pendingLabel } = props;
  // Only what the badge needs, so the other props of the grid are not passed on to it.
  const state = { failed, completed, cancelled, waiting, progress, pendingLabel };
  const name = `${taskTitle || '任务'}结果`;

  // Without a failedLabel the badge uses its own longer default; the small squares of the grid
  // pass a shorter one. The image serves as key: when another image takes the place, a new Result
  // is mounted and the broken mark of the old one does not stick to it.
  const slot = (index: number, label: string, failedLabel?: string) => {
    const image = images[index];
    if (!image) return <TaskStateBadge {...state} failedLabel={failedLabel} />;
    const onMenu = () => onImageContextMenu?.(image);
    return (
      <Result key={image} image={image} label={label} state={state} onOpen={() => onOpen(index)} onMenu={onMenu} />
    );
  };

  // Only null or undefined content gives way to the first result. The class name stays on the
  // wrapper in both modes.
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

type ResultProps = {
  image: string;
  /**
   * Names the picture for assistive technology; the img inside has an empty alt, so it adds no
   * second name.
   */
  label: string;
  state: TaskStateBadgeProps;
  onOpen: () => void;
  onMenu: () => void;
};

function Result({ image, label, state, onOpen, onMenu }: ResultProps) {
  const [isBroken, setBroken] = useBroken();
  if (isBroken) {
    // The failed flag comes after the spread and therefore overrides the state: even a completed
    // task shows a failure here. The text differs by whether the image was a saved file or an
    // address that did not load.
    return <TaskStateBadge {...state} failed pendingLabel={isSavedFile(image) ? filesMissing : '图片加载失败'} />;
  }
  return (
    <Picture alt={label} onOpen={onOpen} onMenu={onMenu}>
      <img
        src={smallPreviewAddress(image)}
        alt=""
        loading="lazy"
        decoding="async"
        draggable={false}
        onError={setBroken}
      />
    </Picture>
  );
}
