import { mergeUploadedReferences, type OwnPose } from '../assets/pose-lists.ts';
import { poseTemplateDisplayName } from '../assets/pose-names.ts';
import { selectionKeyOf, templateKey } from '../requests/pose-sources.ts';
import type { LocalUpload, PoseView } from './pose-view.ts';
import { runSources } from './request-input.ts';

/** A picture of the seller's own as the library shows it. */
export interface OwnPoseEntry extends OwnPose {
  name: string;
  file: File | undefined;
  /** How far it is. */
  state: string;
}

/** What is known of the picture behind a receipt: the private one, else the file that it was made of. */
function pictureOf({ cloudPreviews, localUploads }: PoseView, receiptId = '') {
  const { picture, error } = cloudPreviews[receiptId] ?? {};
  const upload = receiptId ? localUploads.find((local) => local.receiptId === receiptId) : undefined;
  return { file: picture ?? upload?.picture, error, name: upload?.picture.name };
}

export function cloudReferenceEntries(view: PoseView): OwnPoseEntry[] {
  const poses = mergeUploadedReferences(view.uploadedReferences, view.readyPoses).filter(
    ({ referenceAssetId }) => !view.deletedAssetIds.includes(referenceAssetId),
  );
  const ready = poses.filter(({ receiptId }) => receiptId);
  const uploaded = poses.filter(({ receiptId }) => !receiptId);
  return poses.map((pose) => {
    const { receiptId } = pose;
    const numbered = receiptId ? `我的姿势 ${ready.indexOf(pose) + 1}` : `上传图 ${uploaded.indexOf(pose) + 1}`;
    if (!receiptId) {
      const upload = view.localUploads.find((local) => local.referenceAssetId === pose.referenceAssetId);
      const { picture: file, status: state = '待确认' } = upload ?? {};
      return { ...pose, name: file?.name ?? numbered, file, state };
    }
    const { file, error } = pictureOf(view, receiptId);
    return { ...pose, name: view.receiptNames[receiptId] || numbered, file, state: error || '姿势已经就绪' };
  });
}

/** What the library calls its poses now, by the keys of the cards on the wall. */
export function poseNames(view: PoseView): ReadonlyMap<string, string> {
  const featured = view.templates.map(
    (template, place) => [templateKey(template.templateId), poseTemplateDisplayName(template, place)] as const,
  );
  const own = cloudReferenceEntries(view).flatMap(({ receiptId, name }) =>
    receiptId ? [[receiptId, name] as const] : [],
  );
  return new Map([...featured, ...own]);
}

/** Pictures from this computer that the service doesn't list yet. */
export const unlistedUploads = ({ localUploads }: PoseView, entries: readonly OwnPoseEntry[]): LocalUpload[] =>
  localUploads.filter(
    ({ receiptId, referenceAssetId }) =>
      !receiptId && !entries.some((entry) => entry.referenceAssetId === referenceAssetId),
  );

interface SelectedPose {
  key: string;
  title: string;
  file?: File | undefined;
  address?: string | undefined;
}

/** The poses of the next run in their order. */
export function selectedPoseThumbnails(view: PoseView): SelectedPose[] {
  return runSources(view)
    .map(selectionKeyOf)
    .map((key) => {
      if (key.startsWith('template:')) {
        const place = view.templates.findIndex(({ templateId }) => templateKey(templateId) === key);
        const template = view.templates[place];
        if (!template) return { key, title: '模板已失效' };
        return { key, title: poseTemplateDisplayName(template, place), address: template.effectPreviewUrl };
      }
      const receiptId = key.slice('receipt:'.length);
      const { file, error, name } = pictureOf(view, receiptId);
      const pose = view.readyPoses.find((ready) => ready.receiptId === receiptId);
      const title = name || view.receiptNames[receiptId] || '我的姿势';
      return { key, title: error ? `${title}：${error}` : title, file, address: pose?.referencePreviewUrl };
    });
}
