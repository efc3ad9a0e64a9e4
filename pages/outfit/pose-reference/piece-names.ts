/*
 * Works out the names that the photos of pieces get in a folder, and carries a changed name into a
 * stored request. pieceNames hands distinctPhotoNames the pieces, the names in the current form
 * and those that earlier tasks used, and gives back a map by asset id. renamedRequest takes such a
 * map and finds the request's piece in it.
 */
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { distinctPhotoNames } from '../../core/tasks/photo-names.ts';
import { pieceOfAccount, poseGarmentFileName } from '../../core/tasks/saving/save-layouts.ts';
import type { Material } from '../workspace/materials.ts';
import type { TwoRoadWork } from '../workspace/two-road-work.ts';
import type { PoseForm } from './pose-form.ts';

type NamingWork = Pick<TwoRoadWork<PoseForm>, 'form' | 'tasks' | 'account'>;

/** By asset: what the photo of a piece is called in the folder that takes its pictures. */
export function pieceNames(work: NamingWork, pieces: readonly Material[], folder: string): ReadonlyMap<string, string> {
  const pieceOf = (assetId: string) => pieceOfAccount(work.account.accountScope, assetId);
  const names = distinctPhotoNames(
    pieces.map(({ assetId, name }) => ({ ...pieceOf(assetId), name })),
    {
      page: 'pose_generation',
      folder,
      nameOnDisk: poseGarmentFileName,
      others: work.form().garments.map(({ name }) => name),
      known: work.tasks
        .loadGenerationTasks()
        .toSorted(byTime)
        .flatMap(({ outputDir = '', details }) => {
          // A task without details, asset or name adds nothing to the known names.
          const { poseGarmentAssetId: assetId, poseGarmentName: name } = details ?? {};
          return assetId && name ? [{ ...pieceOf(assetId), name, folder: outputDir }] : [];
        }),
    },
  );
  // The names are matched to the pieces by place, so both lists must keep the same order.
  return new Map(pieces.map(({ assetId }, place) => [assetId, names[place] ?? '']));
}

const byTime = (one: StoredGenerationTask, other: StoredGenerationTask) =>
  Date.parse(one.createdAt ?? '') - Date.parse(other.createdAt ?? '');

/** What changes in a request that was written down for another folder. */
export function renamedRequest({ id, title = '', details }: StoredGenerationTask, names: ReadonlyMap<string, string>) {
  const { poseGarmentAssetId = '', poseGarmentName: before = '' } = details ?? {};
  const name = names.get(poseGarmentAssetId) ?? before;
  // With the name unchanged, the bare id says that nothing else is to be written.
  if (name === before) return { id };
  // The name comes from a function because replace would read signs such as $& in a plain string
  // as patterns.
  return { id, title: title.replace(before, () => name), details: { ...details, poseGarmentName: name } };
}
