/*
 * Sorts a file into image or video by its type, name and size, and refuses the rest with a message
 * for the seller. A stated type decides alone; the extension counts only when the type is empty or
 * generic.
 */
import { Refusal } from '../../core/base/refusal.ts';

const kinds = {
  image: {
    types: ['image/png', 'image/jpeg', 'image/webp'],
    extensions: ['png', 'jpg', 'jpeg', 'jfif', 'webp'],
    most: 20,
  },
  video: {
    types: ['video/mp4', 'video/quicktime', 'video/webm', 'video/x-m4v'],
    extensions: ['mp4', 'mov', 'webm', 'm4v'],
    most: 200,
  },
};

/** What the agent can take a file for. Throws with the reason when it can't use it. */
export function agentFileKind({ name, type, size }: Pick<File, 'name' | 'type' | 'size'>): 'image' | 'video' {
  const mime = type.toLowerCase();
  const extension = name.split('.').at(-1)?.toLowerCase() ?? '';
  const isUnknown = mime === '' || mime === 'application/octet-stream';
  const kind = (['video', 'image'] as const).find((candidate) =>
    isUnknown ? kinds[candidate].extensions.includes(extension) : kinds[candidate].types.includes(mime),
  );
  if (!kind) throw new Refusal('请选择 JPG、PNG、WebP 图片或 MP4、MOV、WebM 视频，当前格式不支持');
  const { most } = kinds[kind];
  // Put as a negation so that a size of NaN is refused too, like an empty file. An image of
  // exactly 20 × 1024 × 1024 = 20971520 bytes still passes.
  if (!(size > 0 && size <= most * 1024 * 1024)) {
    throw new Refusal(`请选择 ${most} MB 以内的${kind === 'video' ? '视频' : '图片'}`);
  }
  return kind;
}
