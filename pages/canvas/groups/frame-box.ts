import { type Box, boundsOf } from '../board/boxes.ts';

/** Above the frame of a group. */
const titleBarHeight = 28;

/** The frame that shows around the members of a group. Without any there is none. */
export function frameBox(members: readonly Box[]): Box | undefined {
  const box = boundsOf(members);
  return box && { x: box.x - 20, y: box.y - 52, width: box.width + 40, height: box.height + 72 };
}

export function frameWithTitle(members: readonly Box[]): Box | undefined {
  const frame = frameBox(members);
  return frame && { ...frame, y: frame.y - titleBarHeight, height: frame.height + titleBarHeight };
}
