import { open } from 'node:fs/promises';

const chunkSize = 64 * 1024;
const lineFeed = 10;

/** The lines of a text file, the last one first, without empty ones. Only as much is read as the caller asks for. */
export async function* linesFromEnd(path: string): AsyncGenerator<string> {
  const file = await open(path);
  try {
    let { size: start } = await file.stat();
    let unread = Buffer.alloc(0);
    while (start > 0) {
      const length = Math.min(chunkSize, start);
      start -= length;
      const { buffer } = await file.read(Buffer.alloc(length), 0, length, start);
      unread = Buffer.concat([buffer, unread]);
      for (let end = unread.lastIndexOf(lineFeed); end >= 0; end = unread.lastIndexOf(lineFeed)) {
        const line = textOf(unread.subarray(end + 1));
        if (line) yield line;
        unread = unread.subarray(0, end);
      }
    }
    const first = textOf(unread);
    if (first) yield first;
  } finally {
    await file.close();
  }
}

const textOf = (line: Buffer) => line.toString('utf8').replace(/\r$/, '');
