/**
 * Lets so many go on together once all have come, and `begin` is done. When one gives up before, `reason` turns back all
 * others.
 */
export function allOrNone(count: number, { begin, reason }: { begin: () => void; reason: () => Error }) {
  let missing = count;
  let open = () => {};
  let close = () => {};
  const isOpen = new Promise<void>((resolve, reject) => {
    open = resolve;
    close = () => reject(reason());
  });
  // The last one may give up with nobody waiting.
  isOpen.catch(() => undefined);
  return {
    async come(): Promise<void> {
      missing -= 1;
      if (missing === 0) {
        begin();
        open();
      }
      await isOpen;
    },
    giveUp: () => close(),
  };
}
