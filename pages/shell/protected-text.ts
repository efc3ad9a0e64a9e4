export function isEditableTarget(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && (target.matches('input, textarea, select') || target.isContentEditable);
}

interface CancellableEvent {
  readonly target: EventTarget | null;
  preventDefault(): void;
}

/** Only what the user writes can be copied. */
export function blockCopyOutsideEditable(event: CancellableEvent): void {
  if (!isEditableTarget(event.target)) event.preventDefault();
}

export const blockContextMenuOutsideEditable = blockCopyOutsideEditable;
