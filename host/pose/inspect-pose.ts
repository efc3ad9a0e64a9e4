import { createHash } from 'node:crypto';
import type { PoseAssessment, PoseInspection } from '../../bridge/pose.ts';
import { bytesOf, fieldsOf, listOf } from '../bridge/read-arguments.ts';
import { detectImageExtension } from '../files/media-type.ts';
import { mostImageBytes } from './transfer.ts';

const usableFormats = ['jpg', 'png', 'avif'];

export const isPixelCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 1;

/** What the picture is. Its size is what the page found when it decoded it. */
export function inspectPoseBytes(
  picture: unknown,
  { width, height }: { width: unknown; height: unknown },
): PoseInspection {
  const bytes = bytesOf(picture);
  if (!bytes || bytes.length < 1 || bytes.length > mostImageBytes) throw new Error('图片不能超过 20M，且不能为空');
  const format = detectImageExtension(bytes);
  if (!usableFormats.includes(format)) throw new Error('仅支持 jpg、jpeg、png、avif');
  if (!isPixelCount(width) || !isPixelCount(height)) throw new Error('图片尺寸无效');
  const isSmall = Math.min(width, height) < 800 || Math.max(width, height) < 1200;
  return {
    format,
    sha256: createHash('sha256').update(bytes).digest('hex'),
    warning: isSmall ? '建议使用 800×1200 以上的清晰图片' : '',
  };
}

const leastHeight = 0.45;
const leastScore = 0.3;
/** Keeps what lies exactly on a limit from failing by a rounding error. */
const tolerance = 1e-9;

const unclear = { code: 'LOW_CONFIDENCE', message: '姿势不清晰或有遮挡，请换一张' };

/** Whether the landmarks show one person, tall enough and clearly seen. */
export function assessPose(people: unknown): PoseAssessment {
  const found = listOf(people);
  const refused = { ok: false, heightRatio: 0, meanScore: 0, detectedPeople: found.length };
  if (found.length !== 1) return { ...refused, code: 'PERSON_COUNT', message: '请上传单人照片' };
  const landmarks = listOf(found[0])
    .map(fieldsOf)
    .filter(({ x, y }) => Number.isFinite(x) && Number.isFinite(y));
  if (landmarks.length < 4) return { ...refused, ...unclear };
  const heights = landmarks.map(({ y }) => Number(y));
  const heightRatio = Math.max(...heights) - Math.min(...heights);
  const meanScore = landmarks.reduce((sum, landmark) => sum + confidenceOf(landmark), 0) / landmarks.length;
  const measured = { heightRatio, meanScore, detectedPeople: 1 };
  if (heightRatio + tolerance < leastHeight) {
    return { ok: false, code: 'PERSON_TOO_SMALL', message: '人物太小，建议半身或全身照', ...measured };
  }
  if (meanScore + tolerance < leastScore) return { ok: false, ...unclear, ...measured };
  return { ok: true, code: 'OK', message: '', ...measured };
}

function confidenceOf({ visibility, presence }: Record<string, unknown>): number {
  const scores = [visibility, presence].filter((score): score is number => Number.isFinite(score));
  return scores.length > 0 ? Math.min(...scores) : 0;
}
