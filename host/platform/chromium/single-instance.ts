import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';

const handOverLimit = 5_000;

/**
 * One program for each data folder. The first launch gets true, and hears the arguments of the later ones; each of those
 * gets false once its own are handed over.
 */
export async function takeLock(userData: string, onLaunch: (argv: string[]) => void): Promise<boolean> {
  const address = addressFor(userData);
  if (await listen(address, onLaunch)) return true;
  if (await handOver(address)) return false;
  // The first launch has just ended, or has crashed and left its socket behind.
  if (process.platform === 'darwin') rmSync(address, { force: true });
  return listen(address, onLaunch);
}

/** Linux and Windows free these with the process, macOS leaves a file. */
function addressFor(userData: string): string {
  const name = `plrn-${createHash('sha256').update(userData).digest('hex').slice(0, 32)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return process.platform === 'darwin' ? path.join(os.tmpdir(), name) : `\0${name}`;
}

function listen(address: string, onLaunch: (argv: string[]) => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = net.createServer({ allowHalfOpen: true }, (launch) => {
      let text = '';
      launch.setEncoding('utf8');
      launch.on('data', (piece) => {
        text += piece;
      });
      launch.on('error', () => {});
      launch.on('end', () => {
        launch.end();
        onLaunch(readArguments(text));
      });
    });
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(address, () => {
      server.unref();
      resolve(true);
    });
  });
}

function handOver(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const first = net.connect(address);
    first.on('error', () => resolve(false));
    first.on('close', () => resolve(true));
    first.setTimeout(handOverLimit, () => first.destroy());
    first.resume();
    first.end(JSON.stringify(process.argv));
  });
}

function readArguments(text: string): string[] {
  try {
    const argv: unknown = JSON.parse(text);
    return Array.isArray(argv) ? argv.filter((argument) => typeof argument === 'string') : [];
  } catch {
    return [];
  }
}
