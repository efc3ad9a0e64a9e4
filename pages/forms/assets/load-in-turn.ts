const atOnce = 6;
const waiting = new Set<() => void>();
let loading = 0;

/**
 * Shows a picture of this computer once fewer than six others are on their way. Gives the function that gives up the turn:
 * a wall that is scrolled quickly would otherwise ask for thousands, and those in sight would come last.
 */
export function loadInTurn(image: HTMLImageElement, address: string): () => void {
  const start = () => {
    loading += 1;
    const end = () => {
      loading -= 1;
      startNext();
    };
    // Also fired when the image has left the page meanwhile.
    image.onload = end;
    image.onerror = end;
    image.src = address;
  };
  waiting.add(start);
  startNext();
  return () => waiting.delete(start);
}

function startNext(): void {
  for (const start of waiting) {
    if (loading >= atOnce) return;
    waiting.delete(start);
    start();
  }
}
