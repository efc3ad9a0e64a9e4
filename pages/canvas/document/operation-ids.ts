let count = 0;

/** The service answers an id that it knows with its first answer. */
export function nextCanvasOpId(): string {
  count += 1;
  return `canvas-op:${Date.now().toString(36)}:${count}`;
}
