/*
 * Tests the saving of director projects and the joining of shots in a real temporary folder, made
 * anew for each test and removed after it. In place of ffprobe and ffmpeg a function records its
 * calls, keeps the list of files it was given and writes a short text as the film, so the path
 * from request to published file runs without either program.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { directorProjectFolderName, saveDirectorProject } from './director-project.ts';
import { mergeDirectorVideos, type RunProgram } from './merge-videos.ts';

let root: string;
beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'director-'));
});
afterEach(() => rm(root, { recursive: true }));
/**
 * The default output root is built from this folder, so what is saved without a folder of its own
 * also lands in the temporary one.
 */
const platform = { folder: () => root };

test('a project gets a folder with a place for everything', async () => {
  expect(directorProjectFolderName('', new Date('2026-03-18T14:32:05Z'))).toBe('AI一键出片项目_20260318_143205');
  const reply = await saveDirectorProject({ projectName: 'a/b', project: { shots: 3 } }, platform);
  // The dots before and after the projects folder match the path separator of either system; the
  // slash in a/b has become an underscore.
  expect(path.relative(root, reply.projectDir)).toMatch(/^Pelorin.AI一键出片项目.a_b_\d{8}_\d{6}$/);
  const project = JSON.parse(await readFile(reply.projectJsonPath, 'utf8'));
  expect(project).toMatchObject({ shots: 3, project_name: 'a/b', local_project_dir: reply.projectDir });
  expect(await readdir(path.join(reply.projectDir, '素材'))).toHaveLength(4);

  // A plain file where the project folder should be makes mkdir fail, and the reply then holds
  // blanks instead of half a result.
  await writeFile(path.join(root, 'file'), '');
  const failed = await saveDirectorProject({ projectDir: path.join(root, 'file') }, platform);
  expect(failed).toMatchObject({ ok: false, projectDir: '', folders: [] });
});

/** Stands for the two programs, which aren't on every computer. */
function programs(widths: number[] = []) {
  const calls: [program: string, args: readonly string[]][] = [];
  const lists: string[] = [];
  const run: RunProgram = async (program, args) => {
    calls.push([program, args]);
    if (program === 'ffprobe') {
      // Each ffprobe call takes the next width, and 720 once they are used up: [720, 1080] gives
      // two shots that differ, an empty list gives equal ones.
      const width = widths.shift() ?? 720;
      return JSON.stringify({ streams: [{ width, height: 1280, r_frame_rate: '24/1', display_aspect_ratio: '9:16' }] });
    }
    // The list has to be read during the call, because the merge deletes it as soon as ffmpeg is
    // done.
    lists.push(await readFile(args[args.indexOf('-i') + 1] ?? '', 'utf8'));
    await writeFile(args.at(-1) ?? '', 'joined');
    return '';
  };
  return { run, calls, lists };
}

test('shots are joined in their order, whatever their names hold', async () => {
  const folder = path.join(root, "it's; rm -rf");
  await mkdir(folder);
  // The leading dash could pass for an option, and the quote would end a name in the list too
  // early.
  const files = ['-y.mp4', "b'c.mp4"].map((name) => path.join(folder, name));
  for (const file of files) await writeFile(file, '');
  const { run, lists } = programs();
  const request = { videos: files.map((file) => ({ path: file })), projectDir: root, outputName: '成片:一' };
  const reply = await mergeDirectorVideos(request, { platform, run });
  expect(reply).toMatchObject({
    ok: true,
    outputDir: path.join(root, '成片'),
    probes: [{ width: 720 }, { width: 720 }],
  });
  // A single entry also shows that the work file and its list are gone.
  expect(await readdir(reply.outputDir)).toEqual([expect.stringMatching(/^成片_一_.+\.mp4$/)]);
  // The closing separator stays in the joined path, so the file names can follow it directly.
  const listed = path.join(root, "it'\\''s; rm -rf", path.sep);
  expect(lists).toEqual([`file '${listed}-y.mp4'\nfile '${listed}b'\\''c.mp4'`]);
});

test('nothing is joined of other makes, or of what is no file here', async () => {
  const file = path.join(root, 'a.mp4');
  await writeFile(file, '');
  // Gives the error together with whether ffmpeg was started at all.
  const merge = async (paths: string[], widths?: number[]) => {
    const { run, calls } = programs(widths);
    const { error } = await mergeDirectorVideos({ videos: paths.map((one) => ({ path: one })) }, { platform, run });
    return [error, calls.some(([program]) => program === 'ffmpeg')];
  };
  const isGone = '分镜视频不存在，可能已被移动或删除';
  expect(await merge([file, file], [720, 1080])).toEqual(['分镜视频的尺寸、帧率或画面比例不一致，无法合并', false]);
  expect(await merge([file, 'https://a.example/b.mp4'])).toEqual([isGone, false]);
  // A relative name is refused even though a file of that name lies in the temporary folder.
  expect(await merge(['a.mp4'])).toEqual([isGone, false]);
  expect(await merge([])).toEqual(['没有可合并的分镜视频', false]);
});
