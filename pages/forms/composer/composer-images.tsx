/*
 * Shows the images that go with a prompt as thumbs, framed either by an upload card or by a
 * heading with a strip. The list belongs to the parent: additions, removals and new orders leave
 * through callbacks and come back as new `images`. Kept here are only the image being previewed
 * and whether the source dialog is open. Files from the frame, the computer and the dialog all end
 * in the same `onFiles`.
 */
import { useState } from 'react';
import { Message, SectionHead, Spinner, Viewer } from '../../ui/index.ts';
import { useFileAddress } from '../file-preview-image.tsx';
import { chooseFiles } from '../images/choose-files.ts';
import { type ComposerImage, moveItemById } from './composer-image.ts';
import { ComposerThumb } from './composer-thumb.tsx';
import { ImageSourcePickerDialog } from './image-source-picker-dialog.tsx';
import { ImageStrip, UploadCard } from './image-strip.tsx';
import { useImageOrder } from './use-image-order.ts';

/** Large enough for any window, small enough to be decoded at once. */
const previewSide = 2400;

type ComposerImagesProps = {
  images: readonly ComposerImage[];
  /** Such as 3/9. */
  count: string;
  isFull: boolean;
  /** Nothing can be added or removed. */
  locked: boolean;
  uploadFirst: boolean;
  reorderable: boolean;
  cardTitle: string;
  uploadLabel: string;
  uploadNote: string;
  /**
   * Joined by commas without spaces: for the source dialog the string is split at the commas and
   * not trimmed.
   */
  accept: string;
  /** What became of the last files that were brought. */
  notice: string;
  onFiles: (files: File[]) => void;
  onStore: (images: ComposerImage[]) => void;
  onRemove: (image: ComposerImage) => void;
  /**
   * Where it is undefined, the insert button of each thumb is disabled.
   */
  onInsert: ((image: ComposerImage) => void) | undefined;
};

/** The images that the composer sends. Those that the page shows elsewhere only count here. */
export function ComposerImages(props: ComposerImagesProps) {
  const { images, count, locked, onInsert, onRemove } = props;
  // The image as it was when its preview was opened; later changes of the list don't reach it.
  const [shown, setShown] = useState<ComposerImage>();
  const [isChoosing, setIsChoosing] = useState(false);
  // The parent gets the whole list in its new order, not the move: a dropped on c turns a, b, c
  // into b, c, a. The labels are still the old ones at this point.
  const dragOf = useImageOrder(images, (id, target) => props.onStore(moveItemById(images, id, target)));

  // Locking takes away dragging and removing, while the preview stays.
  const thumbs = images.map((image) => (
    <ComposerThumb
      key={image.id}
      image={image}
      drag={props.reorderable && !locked ? dragOf(image) : undefined}
      onInsert={onInsert && (() => onInsert(image))}
      onPreview={() => setShown(image)}
      onRemove={locked ? undefined : () => onRemove(image)}
    />
  ));
  const { isFull, uploadNote, onFiles } = props;
  const strip = { isFull, disabled: locked, uploadNote, onFiles };
  return (
    <>
      {props.uploadFirst ? (
        <UploadCard {...strip} title={props.cardTitle} count={count} onChooseSource={() => setIsChoosing(true)}>
          {thumbs}
        </UploadCard>
      ) : (
        <>
          <SectionHead title="参考图" end={count} />
          <ImageStrip {...strip} accept={props.accept} uploadLabel={props.uploadLabel}>
            {thumbs}
          </ImageStrip>
        </>
      )}
      <Message tone="warning" bare>
        {props.notice}
      </Message>
      {shown && (
        <Viewer
          label="参考图预览"
          closeLabel="关闭预览"
          title={`${shown.label} · ${shown.fileName}`}
          onClose={() => setShown(undefined)}
        >
          <LargePicture image={shown} />
        </Viewer>
      )}
      {isChoosing && (
        <ImageSourcePickerDialog
          acceptedTypes={new Set(props.accept.split(','))}
          onComputer={() => chooseFiles(props.accept, onFiles, true)}
          onFile={(file) => onFiles([file])}
          onClose={() => setIsChoosing(false)}
        />
      )}
    </>
  );
}

function LargePicture({ image: { file, url, label } }: { image: ComposerImage }) {
  // Called without a file too, since a hook may not depend on a condition; the result then goes
  // unused.
  const reduced = useFileAddress(file, previewSide);
  // With a file, `url` is not used even while the reduced picture is missing: the spinner stands
  // in until it is there.
  const address = file ? reduced : url;
  return address ? <img src={address} alt={label} /> : <Spinner />;
}
