export function isEditableTarget(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && (target.matches('input, textarea, select') || target.isContentEditable);
}

interface CancellableEvent {
  readonly target: EventTarget | null;
  preventDefault(): void;
}

/** Only what the user writes can be copied, also where it is shown later: there it is marked with `data-copyable`. */
export function blockCopyOutsideEditable(event: CancellableEvent): void {
  const { target } = event;
  const isShown = target instanceof Element && target.closest('[data-copyable]') !== null;
  if (!isShown) blockContextMenuOutsideEditable(event);
}

export function blockContextMenuOutsideEditable(event: CancellableEvent): void {
  if (!isEditableTarget(event.target)) event.preventDefault();
}
