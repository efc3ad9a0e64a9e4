import { open } from 'node:fs/promises';
import path from 'node:path';

/** All files of the host are read on four threads, and a read from a drive that has gone keeps its thread for minutes. */
const mostReads = 2;
/** A disk that wakes up, or a file that is fetched from the cloud first, takes its time. */
const patienceMs = 15_000;

interface Turn {
  begin: () => void;
  refuse: (reason: Error) => void;
}

interface Drive {
  reading: number;
  /** Reads that have waited too long. One of them may be a slow file; when all are, the drive has gone. */
  silent: number;
  waiting: Turn[];
}

const drives = new Map<string, Drive>();

/** Reads from the file's drive, two reads at a time. It fails at once while neither of them is answered. */
export async function readFromDrive<Result>(file: string, read: () => Promise<Result>): Promise<Result> {
  const name = path.parse(file).root.toLowerCase();
  const drive = drives.get(name) ?? { reading: 0, silent: 0, waiting: [] };
  drives.set(name, drive);
  await turnAt(drive);
  let isSilent = false;
  const timer = setTimeout(() => {
    isSilent = true;
    drive.silent += 1;
    if (drive.silent < mostReads) return;
    for (const { refuse } of drive.waiting.splice(0)) refuse(noAnswer());
  }, patienceMs);
  try {
    return await read();
  } finally {
    clearTimeout(timer);
    if (isSilent) drive.silent -= 1;
    const next = drive.waiting.shift();
    if (next) next.begin();
    else drive.reading -= 1;
  }
}

async function turnAt(drive: Drive): Promise<void> {
  if (drive.silent === mostReads) throw noAnswer();
  if (drive.reading < mostReads) drive.reading += 1;
  else await new Promise<void>((begin, refuse) => drive.waiting.push({ begin, refuse }));
}

const noAnswer = () => new Error('The drive does not answer');

const pieceSize = 256 * 1024;

/** The bytes from `start` to `end`, that one included, read piece by piece as they are taken. */
export async function openPieces(file: string, start: number, end: number): Promise<ReadableStream<Uint8Array>> {
  const handle = await readFromDrive(file, () => open(file));
  let position = start;
  return new ReadableStream({
    async pull(controller) {
      try {
        const piece = new Uint8Array(Math.min(pieceSize, end + 1 - position));
        const { bytesRead } = await readFromDrive(file, () => handle.read(piece, 0, piece.length, position));
        position += bytesRead;
        if (bytesRead > 0) controller.enqueue(piece.subarray(0, bytesRead));
        if (bytesRead > 0 && position <= end) return;
        controller.close();
      } catch (error) {
        controller.error(error);
      }
      await handle.close();
    },
    cancel: () => handle.close(),
  });
}
