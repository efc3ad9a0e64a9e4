/*
 * Joins the shots of a director project into one mp4 by giving ffmpeg a list of files and copying
 * their streams. Each shot is first checked to be a file here and then measured with ffprobe; the
 * merge goes on just when the measurements agree, since copied streams are not adapted to one
 * another. ffmpeg writes into a work file, which gets its final name after the run has succeeded.
 * An error at any of these steps becomes a reply with ok false.
 */
import { execFile } from 'node:child_process';
import path from 'node:path';
import { promisify } from 'node:util';
import type { MergedVideosReply } from '../../bridge/projects.ts';
import { fieldsOf, listOf, trimmedText } from '../bridge/read-arguments.ts';
import { publishTemporary } from '../files/publish-file.ts';
import { safeFilePart } from '../files/safe-name.ts';
import { sellerFiles } from '../files/seller-files.ts';
import { makeWorkFile, removeWorkFile } from '../files/work-file.ts';
import type { Platform } from '../platform/platform.ts';
import { maskedSellerMessage } from '../text/error-text.ts';
import { uniqueStamp } from '../text/file-stamp.ts';
import { defaultDirectorProjectRoot } from './director-project.ts';

/** Runs a program of this computer without a shell and gives what it writes. */
export type RunProgram = (program: 'ffprobe' | 'ffmpeg', args: readonly string[]) => Promise<string>;

/**
 * Applies to each run by itself: 30 × 60,000 is 1,800,000 ms, after which execFile ends the
 * program and rejects.
 */
const longestRunMs = 30 * 60_000;

const runProgram: RunProgram = async (program, args) => {
  const options = { timeout: longestRunMs, windowsHide: true, maxBuffer: 16 * 1024 ** 2 };
  const { stdout } = await promisify(execFile)(program, [...args], options).catch((cause) => {
    // ENOENT means that the program could not be found. Other failures pass through unchanged, and
    // the outer catch words them for the seller.
    throw cause.code === 'ENOENT' ? new Error('未找到 ffmpeg，请先安装后再合并视频', { cause }) : cause;
  });
  return stdout;
};

interface Probe {
  path: string;
  width: number;
  height: number;
  frameRate: string;
  ratio: string;
}

/** Joins shots of the same make into one film, without encoding them anew. */
export async function mergeDirectorVideos(
  request: unknown,
  { platform, run = runProgram }: { platform: Pick<Platform, 'folder'>; run?: RunProgram },
): Promise<MergedVideosReply> {
  const { videos, projectDir, outputName } = fieldsOf(request);
  try {
    const files = listOf(videos).map((video) => trimmedText(fieldsOf(video).path));
    if (files.length === 0) throw new Error('没有可合并的分镜视频');
    // All files are checked before any program starts, so one missing shot ends the merge early.
    for (const file of files) await requireFile(file);
    const probes: Probe[] = [];
    // One after another, so the probes in the reply stand in the order of the shots.
    for (const file of files) probes.push(await probe(file, run));
    if (new Set(probes.map(makeOf)).size > 1) throw new Error('分镜视频的尺寸、帧率或画面比例不一致，无法合并');

    // The same subfolder that saving a project creates; without a projectDir it lies directly
    // under the default root.
    const outputDir = path.join(trimmedText(projectDir) || defaultDirectorProjectRoot(platform), '成片');
    await sellerFiles.mkdir(outputDir, { recursive: true });
    const temporary = await makeWorkFile(outputDir, 'film', sellerFiles);
    const list = `${temporary}.txt`;
    try {
      await sellerFiles.writeFile(list, files.map(listLine).join('\n'));
      // The concat reader refuses absolute paths unless safe is 0, and requireFile lets nothing
      // but absolute paths through.
      const input = ['-f', 'concat', '-safe', '0', '-i', list];
      // The format is named outright, so it doesn't hang on the ending of the work file. With copy
      // the order and content of the list alone make the film.
      await run('ffmpeg', ['-nostdin', '-n', ...input, '-c', 'copy', '-f', 'mp4', temporary]);
      const name = `${safeFilePart(trimmedText(outputName) || 'AI一键出片成片')}_${uniqueStamp()}`;
      const outputPath = await publishTemporary(temporary, { folder: outputDir, name, extension: 'mp4' }, sellerFiles);
      return { ok: true, outputPath, outputDir, probes };
    } finally {
      // Runs after success and failure alike. A list that can't be deleted must not turn a
      // finished film into an error.
      await sellerFiles.rm(list, { force: true }).catch(() => {});
      await removeWorkFile(temporary, sellerFiles);
    }
  } catch (error) {
    return { ok: false, outputPath: '', outputDir: '', probes: [], error: maskedSellerMessage(error, '视频合并失败') };
  }
}

/** What isn't the whole path of a file here could be an option, or an address that the program would fetch. */
async function requireFile(file: string): Promise<void> {
  // The test for an absolute path comes first, so a web address or a bare name never reaches stat.
  const isFile =
    path.isAbsolute(file) &&
    (await sellerFiles.stat(file).then(
      (found) => found.isFile(),
      () => false,
    ));
  if (!isFile) throw new Error('分镜视频不存在，可能已被移动或删除');
}

async function probe(file: string, run: RunProgram): Promise<Probe> {
  // These four values decide whether shots fit together. They come from the first video stream;
  // sound is not compared.
  const fields = 'stream=width,height,r_frame_rate,display_aspect_ratio';
  const text = await run('ffprobe', [
    '-v',
    'error',
    '-select_streams',
    'v:0',
    '-show_entries',
    fields,
    '-of',
    'json',
    file,
  ]);
  // A file without a video stream gives an empty list, which leaves stream undefined.
  const [stream] = listOf(fieldsOf(JSON.parse(text)).streams).map(fieldsOf);
  if (!stream) throw new Error('分镜视频无法读取');
  return {
    path: file,
    width: Number(stream.width),
    height: Number(stream.height),
    frameRate: trimmedText(stream.r_frame_rate),
    ratio: trimmedText(stream.display_aspect_ratio),
  };
}

/**
 * One text per shot, such as 720,1280,24/1,9:16, so that a Set can tell whether more than one make
 * is present.
 */
const makeOf = ({ width, height, frameRate, ratio }: Probe) => [width, height, frameRate, ratio].join();

/** A quote inside a name would end it: it closes the text, stands by itself, and opens it again. */
const listLine = (file: string): string => `file '${file.replaceAll("'", "'\\''")}'`;
