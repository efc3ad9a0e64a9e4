import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import http from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { downloadPublicHttpAssetToFile } from '../../host/download/download-to-file.ts';
import { startPublicServer } from '../../host/download/public-server.fixture.ts';

const megabyte = Buffer.alloc(1024 * 1024, 'pelorin');
const megabytes = 100;

/** A large result on its way into a file. Bare is a plain request piped into it. */
export async function prepare() {
  const server = await startPublicServer((_request, reply) => {
    reply.setHeader('content-length', megabytes * megabyte.length);
    Readable.from(Array(megabytes).fill(megabyte)).pipe(reply);
  });
  const { lookup } = server;
  const own = (folder) => downloadPublicHttpAssetToFile(server.address('/'), path.join(folder, 'film'), { lookup });
  const bare = async (folder) => {
    const [reply] = await once(http.get(server.address('/', '127.0.0.1'), { agent: false }), 'response');
    await pipeline(reply, createWriteStream(path.join(folder, 'film')));
  };

  await memoryOf(bare); // what is loaded with the first request isn't counted
  const [ownMemory, bareMemory] = [await memoryOf(own), await memoryOf(bare)];
  console.log(`\nmemory taken by a download of ${megabytes} MB: ${ownMemory} MB, by a plain one ${bareMemory} MB`);
  return { measurements: [{ name: `${megabytes} MB into a file`, own, bare }], cleanUp: server.close };
}

/** How far the memory of this process, server included, rises while the work runs. */
async function memoryOf(work) {
  const folder = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const start = process.memoryUsage.rss();
  let highest = start;
  const watch = setInterval(() => {
    highest = Math.max(highest, process.memoryUsage.rss());
  }, 5);
  await work(folder);
  clearInterval(watch);
  await rm(folder, { recursive: true });
  return Math.round((highest - start) / 1024 / 1024);
}
