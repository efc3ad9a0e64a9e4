/*
 * Checks a video request and returns its settings and materials as body keys. Settings get their
 * defaults first, then refs checks each material list against its allowed roles, and last the
 * counts and the mix of roles are judged across all lists.
 */
import type { Fields } from '../../../base/read-first.ts';
import { refuseUnless } from '../../refuse-unless.ts';
import { h3Ratios, h3Resolutions } from '../choices.ts';
import { integer, isChoice } from './fields.ts';
import { refs } from './references.ts';

/** What follows the head in the body of a video request. */
export function videoBody(payload: Fields): Fields {
  const duration = integer(payload.duration ?? 5, 4, 15, '视频时长');
  const resolution = payload.resolution ?? '2K';
  refuseUnless(isChoice(resolution, h3Resolutions), 'H3 清晰度仅支持 768P 或 2K');
  const ratio = payload.ratio ?? 'adaptive';
  refuseUnless(isChoice(ratio, h3Ratios), 'H3 画面比例不受支持');

  // Frames and reference pictures share one list, so only the role tells them apart in the counts
  // below.
  const images = refs(payload.image_refs, ['first_frame', 'last_frame', 'reference_image']);
  const videos = refs(payload.video_refs, ['reference_video']);
  const audios = refs(payload.audio_refs, ['reference_audio']);
  const countOf = (role: string) => images.filter((image) => image.role === role).length;
  const [firstFrames, lastFrames, pictures] = [
    countOf('first_frame'),
    countOf('last_frame'),
    countOf('reference_image'),
  ];
  const fewEnough = firstFrames <= 1 && lastFrames <= 1 && pictures <= 9 && videos.length <= 3 && audios.length <= 3;
  refuseUnless(fewEnough, 'H3 素材数量超过当前支持范围');
  const references = pictures + videos.length + audios.length;
  // Frames and references exclude each other: one first_frame with one audio gives 1 and 1 and is
  // refused, while a last_frame alone passes.
  refuseUnless(firstFrames + lastFrames === 0 || references === 0, '首尾帧不能与参考图片、视频或音频混用');
  return { duration, resolution, ratio, image_refs: images, video_refs: videos, audio_refs: audios };
}
