/** The key belongs to the field in which it was pressed. */
export const isEditable = (target: EventTarget | null) =>
  target instanceof Element && target.closest('input, textarea, [contenteditable="true"]') !== null;

/** Whether the seller is in a field. */
export const isTyping = () => typeof document !== 'undefined' && isEditable(document.activeElement);
