/*
 * Supplies trimVideoForAgent with its working steps: reading public media, the transcoder, the
 * library import and the upload that the tool is given.
 */
import { Refusal } from '../../core/base/refusal.ts';
import { importAssetsToLibrary, readPublicMediaAsFile } from '../../forms/assets/library-bridge.ts';
import type { LocalTool } from './local-tool.ts';
import { trimVideoForAgent } from './trim-video.ts';

/** The transcoder is large and loaded with the first cut. */
export const videoTrimTool: LocalTool = (args, { runId, signal, check, upload }) =>
  trimVideoForAgent(args, {
    signal,
    check,
    read: readPublicMediaAsFile,
    // The import runs inside the callback, so arguments that are refused or a source that can't be
    // read never load the module.
    trim: async (source, span) => (await import('../../core/tasks/transcoding/trim-video.ts')).trimMp4(source, span),
    save: (clip) => saveClip(clip, runId),
    upload: (clip) => upload(clip, 'video_reference'),
  });

async function saveClip(clip: File, runId: string) {
  const { ok, items, errors } = await importAssetsToLibrary({
    type: 'video_reference',
    source: 'generated',
    metadata: { agentRunId: runId },
    files: [{ name: clip.name, mimeType: clip.type, bytes: new Uint8Array(await clip.arrayBuffer()) }],
  });
  // One file goes in, so the first item is the clip. Because of ||, an empty first error also
  // gives way to the fixed text.
  const [saved] = items;
  if (!ok || !saved) throw new Refusal(errors[0] || '裁剪结果保存失败');
  return saved;
}
