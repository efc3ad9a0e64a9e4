/*
 * Builds the workspace object for one page: it edits a form holding a model picture, garments with
 * quantities, a pose pool and settings, and turns that form into a batch of picture requests.
 * createTwoRoadWork holds the form, the pending list and the sending, and the functions here go
 * through its form, change, during and send. Imported files become materials in the form. A press
 * of generate checks the form, sends unsent pictures first if there are any, and otherwise works
 * out a pose for each picture before handing the batch to buildPoseBatch.
 */
import { Refusal } from '../../core/base/refusal.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { changedParameters } from '../outfit-models.ts';
import { checkPictures, importPicture, type Material, mostMaterials } from '../workspace/materials.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import { createTwoRoadWork } from '../workspace/two-road-work.ts';
import { buildPoseBatch, type ImportPose } from './build-batch.ts';
import { allocatePoseReferences } from './draw-poses.ts';
import { pieceNames, renamedRequest } from './piece-names.ts';
import { piecesOfPress } from './pieces-of-press.ts';
import { normalisedPool, poseDraft } from './pose-draft.ts';
import { type PoseEntry, poseEntryKey } from './pose-entry.ts';
import type { PoseForm, PoseGenerationSettings } from './pose-form.ts';
import { checkPrompt, poseGenerationPromptMaxCharacters } from './pose-task.ts';
import { poseTotalOf } from './submit-button.ts';
import { orderOf, unsentOf } from './unsent-pictures.ts';

const words = { busy: '正在处理本批任务，请稍候', foreignTask: '任务不属于当前姿势参考生图工作区' };
const unknownSettings = '请选择有效的模型、模式和 1–100 张图片';

/** The work of the page 姿势参考生图: from the photos to the request of each picture. The roads do the rest. */
export function createPoseWorkspace(setup: TwoRoadSetup, importPose: ImportPose) {
  const work = createTwoRoadWork(setup, 'pose_generation', poseDraft, words);
  const { change, during, form } = work;

  /** Each picture is kept as soon as it is there. */
  function importMaterialFiles(files: readonly File[], isModel: boolean): Promise<void> {
    return during('materials', '正在准备本地图片…', async (assertWanted) => {
      const room = isModel ? 1 : mostMaterials - form().garments.length;
      // An empty choice is refused too, since the range starts at 1. When the garment list is
      // full, room is 0 and no number lies between 1 and 0, so even a single file is refused.
      const fits = isWholeNumber(files.length, 1, Math.max(room, 0));
      refuseUnless(fits, '请选择一张模特图片；服装最多添加 100 张');
      checkPictures(files);
      const type = isModel ? 'image_model' : 'image_product';
      for (const file of files) {
        const asset = await importPicture(work.importAssets, file, type, '图片无法保存到本地资产库');
        assertWanted();
        const material: Material = { id: asset.id, assetId: asset.id, name: file.name, asset };
        // form() is read afresh for every file, after the await. A form caught before the loop
        // would make the second garment overwrite the first. Files saved before a later one fails
        // stay in the draft.
        work.saveWorkspaceDraft(isModel ? { ...form(), model: material } : withGarment(form(), material));
      }
      return '';
    });
  }

  async function generate(): Promise<void> {
    await during('batch', '', async () => {
      const { model, garments, quantities, pool, settings } = form();
      const outputDir = work.outputDir();
      // A garment without a quantity counts as 0. It stays in the form and is merely passed over
      // by this press.
      const wanted = garments.filter(({ id }) => (quantities[id] ?? 0) > 0);
      if (!model) throw new Refusal('请先上传模特图片');
      refuseUnless(wanted.length > 0, '请添加服装图片，并为至少一套服装填写生成数量');
      refuseUnless(poseTotalOf(form()) <= 100, '每批最多生成 100 张图片，请减少数量或分批生成');
      checkPrompt(settings.prompt, `提示词最多 ${poseGenerationPromptMaxCharacters} 字`);
      refuseUnless(outputDir !== '' && work.canSave(), '请在桌面客户端选择保存目录后生成');
      work.assertOffered(settings);
      // Nothing new may start beside a list that can't be read.
      const left = unsentOf(form(), work.readPending());
      // Unsent pictures take the whole press: they are sent under the names of the pieces as they
      // stand now, and no new batch is made. New pictures need another press.
      if (left.length > 0) {
        const names = pieceNames(work, wanted, outputDir);
        await work.sendLeft(
          settings.model,
          left.map((request) => renamedRequest(request, names)),
        );
        return '';
      }

      const pieces = piecesOfPress(form(), work.businessMode, work.tasks.ownThings());
      // failedPoses, where given, are taken as they are and no pose is allocated. Otherwise poses
      // are allocated from the pool without the entries in leftOut. Numbers start anew at 1 for
      // each piece: pieces with 2 and 1 poses give 1, 2 and 1.
      const pictures = pieces.flatMap(({ garment, count, failedPoses, leftOut }) => {
        const free = pool.filter((pose) => !leftOut.has(poseEntryKey(pose)));
        const poses = failedPoses ?? allocatePoseReferences({ poses: free, mode: settings.mode, count });
        return poses.map((pose, place) => ({ garment, pose, garmentOutputNumber: place + 1 }));
      });
      const batchId = makeClientRequestId('pose-generation-batch', work.session());
      const batch = { batchId, order: orderOf(form()), model, pictures, settings, outputDir };
      await work.send(settings.model, (assertWanted) => buildPoseBatch(work, importPose, batch, assertWanted), batchId);
      return '';
    });
  }

  return {
    ...work,
    // Only the first file counts. With none, the empty list goes on to the range check there and
    // is refused.
    setModelFile: ([file]: readonly File[]) => importMaterialFiles(file ? [file] : [], true),
    clearModel: () => change((given) => ({ ...given, model: null })),
    addGarmentFiles: (files: readonly File[]) => importMaterialFiles(files, false),
    removeGarment: (id: string) => change((given) => withoutGarment(given, id)),

    setGarmentCount: (id: string, count: number) =>
      change((given) => {
        const isKnown = given.garments.some((garment) => garment.id === id);
        refuseUnless(isKnown && isWholeNumber(count, 0, 100), '每套服装的生成数量须为 0–100 的整数');
        return { ...given, quantities: { ...given.quantities, [id]: count } };
      }),

    setPosePool: (poses: readonly PoseEntry[]) => change((given) => ({ ...given, pool: normalisedPool(poses) })),

    changeSettings: (changes: Partial<PoseGenerationSettings>) =>
      change((given) => {
        // The tiers are those of the model being changed to, so a model and its parameters can be
        // changed in one call.
        const offered = work.offeredTiers(changes.model ?? given.settings.model);
        const settings = changedParameters(given.settings, changes, offered, unknownSettings);
        const isKnown =
          typeof settings.prompt === 'string' &&
          (settings.mode === 'random' || settings.mode === 'sequence') &&
          isWholeNumber(settings.count, 1, 100);
        refuseUnless(isKnown, unknownSettings);
        const [only, ...others] = given.garments;
        // With a single garment the count is also its quantity: a count of 5 gives that garment 5.
        // With two or more, their own quantities stay. A false isForOne spreads to nothing.
        const isForOne = changes.count !== undefined && only !== undefined && others.length === 0;
        return { ...given, settings, ...(isForOne && { quantities: { [only.id]: settings.count } }) };
      }),

    generate,
  };
}

export type PoseWorkspace = ReturnType<typeof createPoseWorkspace>;

/** The library gives the same entry again for a file that it has: it is listed once. */
function withGarment(form: PoseForm, garment: Material): PoseForm {
  // The form comes back untouched, so the quantity already set isn't put back to 1.
  if (form.garments.some(({ id }) => id === garment.id)) return form;
  const quantities = { ...form.quantities, [garment.id]: 1 };
  return { ...form, garments: [...form.garments, garment], quantities };
}

function withoutGarment(form: PoseForm, id: string): PoseForm {
  // The quantity goes with the garment, so one that is added again starts at 1.
  const { [id]: _, ...quantities } = form.quantities;
  return { ...form, garments: form.garments.filter((garment) => garment.id !== id), quantities };
}
