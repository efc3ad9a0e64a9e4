/**
 * React listens to every event there is, also to those that nobody has asked for. As long as anybody listens to the turns of
 * animations, Chromium wakes the page at each turn of each spinner and moving bar. Call it before the first root is made.
 */
export function ignoreAnimationTurns(): void {
  const { addEventListener } = EventTarget.prototype;
  EventTarget.prototype.addEventListener = function add(this: EventTarget, type: string, ...rest) {
    if (type !== 'animationiteration') addEventListener.call(this, type, ...rest);
  };
}
