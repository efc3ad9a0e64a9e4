/*
 * Gives each thumb the props for reordering. The dragged id and the thumb under it are shared
 * state, from which every thumb derives its markers. A drop or a key press ends in `move`, which
 * leaves the new order to the caller.
 */
import { type ComponentProps, useState } from 'react';
import type { ComposerImage } from './composer-image.ts';

/** Lets thumbs change places: by dragging one onto another, or with Ctrl and an arrow key. */
export function useImageOrder(images: readonly ComposerImage[], move: (id: string, targetId: string) => void) {
  const [drag, setDrag] = useState<{ id: string; target?: string }>();

  return ({ id, insertedToken }: ComposerImage): ComponentProps<'div'> & Record<`data-${string}`, unknown> => ({
    draggable: true,
    'data-dragged': drag?.id === id || undefined,
    'data-target': (drag?.target === id && drag.id !== id) || undefined,
    onDragStart: ({ dataTransfer }) => {
      // What the prompt takes when the image is dropped there.
      dataTransfer.setData('text/plain', insertedToken);
      dataTransfer.effectAllowed = 'copyMove';
      // An image without a source hides the browser's drag picture.
      dataTransfer.setDragImage(new Image(), 0, 0);
      setDrag({ id });
    },
    onDragOver: (event) => {
      // Drags that did not start on a thumb, such as files from outside, are left to other
      // handlers.
      if (!drag) return;
      event.preventDefault();
      if (drag.target !== id) setDrag({ ...drag, target: id });
    },
    onDrop: (event) => {
      if (!drag) return;
      event.preventDefault();
      setDrag(undefined);
      if (drag.id !== id) move(drag.id, id);
    },
    onDragEnd: () => setDrag(undefined),
    onKeyDown: (event) => {
      const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
      // At either end there is no neighbour: index 0 with step -1 looks up -1 and finds undefined.
      const neighbour = step && images[images.findIndex((image) => image.id === id) + step];
      if (!neighbour || !event.ctrlKey) return;
      event.preventDefault();
      move(id, neighbour.id);
    },
  });
}
