/** Lets so many go on together once all have come. When one gives up before, `reason` turns back all others. */
export function allOrNone(count: number, reason: () => Error) {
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
    come(): Promise<void> {
      missing -= 1;
      if (missing === 0) open();
      return isOpen;
    },
    giveUp: () => close(),
  };
}
