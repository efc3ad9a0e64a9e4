/*
 * Brings the poses of both sources into one shape for the library, and holds the choices of its
 * family list. Each source has its own listing, which is given assertWanted. What differs between
 * them, such as the name, the preview and the key, is settled here.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { poseFamilyLabels } from '../../pose/index.ts';
import { type AssertWanted, listOwnPoses } from './own-poses.ts';
import { type PoseEntry, poseEntryKey } from './pose-entry.ts';
import { listPoseLibraryTemplates } from './pose-templates.ts';

export type PoseSource = 'system' | 'custom';

/** One pose as the library shows it. */
export interface PoseLibraryItem {
  key: string;
  pose: PoseEntry;
  previewUrl: string;
  family?: string | undefined;
}

export const allFamilies = 'all';

/**
 * The entry for all families is spread last, so its label wins over one of the same key in
 * poseFamilyLabels.
 */
export const poseFamilyOptions = Object.entries({ ...poseFamilyLabels, [allFamilies]: '全部姿势' }).map(
  ([value, label]) => ({ value, label }),
);

/**
 * A family that isn't among the options is labelled like the choice of all.
 */
export const poseFamilyLabel = (family: string): string =>
  poseFamilyOptions.find(({ value }) => value === family)?.label ?? '全部姿势';

/** The poses of the service, or the seller's own. */
export async function listPoseItems(
  api: ApiClient,
  source: PoseSource,
  assertWanted: AssertWanted,
): Promise<PoseLibraryItem[]> {
  if (source === 'custom') {
    const poses = await listOwnPoses(api, assertWanted);
    // Own poses are named by their place from 1, so the first is 自定义姿势 1 and names shift when the
    // list does.
    return poses.map(({ assetId, previewUrl }, place) =>
      itemOf({ source, assetId, name: `自定义姿势 ${place + 1}` }, previewUrl),
    );
  }
  const templates = await listPoseLibraryTemplates(api, assertWanted);
  // An absent or empty thumbUrl gives way to effectPreviewUrl, which the listing has already
  // checked for text.
  return templates.map(({ templateId, name, family, thumbUrl, effectPreviewUrl }) => ({
    // A pose without a name is refused when it is bound, not here.
    ...itemOf({ source, templateId, name: name as string }, thumbUrl || effectPreviewUrl, `system:${templateId}`),
    family,
  }));
}

const itemOf = (pose: PoseEntry, previewUrl: string, key = poseEntryKey(pose)): PoseLibraryItem => ({
  key,
  pose,
  previewUrl,
});
