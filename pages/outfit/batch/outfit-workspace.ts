import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { runWithConcurrency } from '../../core/tasks/concurrency.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import { countOwn } from '../../core/tasks/store/own-things.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { allocateOutfitPairs } from '../allocate-pairs.ts';
import { changedParameters } from '../outfit-models.ts';
import { type OutfitSettings, orderedOutfit } from '../outfit-task.ts';
import { mostPairs, type OutfitPair, type PairingMode } from '../pairs.ts';
import { groupOutfitPoses } from '../poses/pose-groups.ts';
import type { OutfitPoseSignature } from '../poses/pose-signature.ts';
import { checkPictures, importPicture, mostMaterials } from '../workspace/materials.ts';
import type { TwoRoadSetup } from '../workspace/two-road-view.ts';
import { createTwoRoadWork } from '../workspace/two-road-work.ts';
import {
  withAllQuantities,
  withBuiltPairs,
  withMaterial,
  withoutMaterial,
  withoutPair,
  withPairsAsBefore,
  withPoseAvoidance,
  withPoseGroup,
  withQuantity,
  withToggledPair,
} from './allocation.ts';
import { buildBatch } from './build-batch.ts';
import { outfitDraft } from './outfit-draft.ts';
import { type MaterialKind, type OutfitForm, type OutfitMaterial, totalOf } from './outfit-form.ts';
import { pairStates, withRunningPairs } from './pair-states.ts';

/** The picture, and what its seller calls it now: the library knows a photo by its first name. */
type NamedPicture = Pick<OutfitMaterial, 'asset' | 'name'>;

type DetectPose = (photo: File, signal: AbortSignal) => Promise<OutfitPoseSignature | null>;

const words = { busy: '正在提交本批任务，请稍候', foreignTask: '任务不属于当前换装工作区' };

/** The work of the page 批量换装: from the photos to the request of each pair. The roads do the rest. */
export function createOutfitWorkspace(setup: TwoRoadSetup, detectPose: DetectPose) {
  const work = createTwoRoadWork(setup, 'outfit_batch', outfitDraft, words);
  const { during, form } = work;
  const change = (make: (given: OutfitForm) => OutfitForm) =>
    work.change((given) => withPairsAsBefore(given, make(given)));
  /** By model; null where no pose could be recognised. Each photo is looked at once. */
  const signatures = new Map<string, OutfitPoseSignature | null>();
  let detection: AbortController | undefined;
  const newBatchId = () => makeClientRequestId('outfit-batch', work.session());

  const listOf = (kind: MaterialKind) => (kind === 'garment' ? form().garments : form().models);
  /** Why there is no room for so many more; '' where there is. */
  const refusalOfMore = (kind: MaterialKind, count: number): string =>
    listOf(kind).length + count > mostMaterials ? '服装和模特分别最多添加 100 张，请分批整理' : '';

  function addMaterials(
    kind: MaterialKind,
    produce: (assertWanted: () => void) => Promise<readonly NamedPicture[]>,
  ): Promise<void> {
    return during('materials', '正在准备本地素材…', async (assertWanted) => {
      const pictures = await produce(assertWanted);
      assertWanted();
      const refusal = refusalOfMore(kind, pictures.length);
      refuseUnless(refusal === '', refusal);
      for (const { asset, name } of pictures) {
        refuseUnless(asset.kind === 'image', '批量换装只接受图片素材');
        const material: OutfitMaterial = { id: `${kind}:${asset.id}`, assetId: asset.id, name, asset };
        const isListed = listOf(kind).some(({ id }) => id === material.id);
        if (!isListed) work.saveWorkspaceDraft(withPairsAsBefore(form(), withMaterial(form(), kind, material)));
      }
      return '素材已保存在本地，可选择配对；准备生成时才上传';
    });
  }

  const addFiles = (kind: MaterialKind, files: readonly File[]) =>
    addMaterials(kind, async (assertWanted) => {
      refuseUnless(isWholeNumber(files.length, 1, mostMaterials), '请选择 1–100 张图片');
      checkPictures(files);
      const pictures: NamedPicture[] = [];
      const type = kind === 'model' ? 'image_model' : 'image_product';
      for (const file of files) {
        const asset = await importPicture(work.importAssets, file, type, '素材无法存入本地资产库');
        assertWanted();
        pictures.push({ asset, name: file.name });
      }
      return pictures;
    });

  const newDraws = () => Array.from({ length: mostMaterials }, Math.random);
  /** The next allocation is drawn with these, so the page can say before what it makes. */
  let draws = newDraws();
  function allocate() {
    const { models, avoidDuplicatePoses, poseGroups: before } = form();
    const poseGroups = avoidDuplicatePoses ? groupOutfitPoses(models, Object.fromEntries(signatures), before) : before;
    const left = [...draws];
    return { poseGroups, ...allocateOutfitPairs({ ...form(), poseGroups, random: () => left.pop() ?? 0 }) };
  }

  /** Finds a model for each picture. The poses are recognised on this computer, for those who want none twice. */
  function allocatePairs(): Promise<void> {
    const { avoidDuplicatePoses } = form();
    return during('poses', avoidDuplicatePoses ? '正在本地识别模特姿势…' : '', async (assertWanted) => {
      // Counts that can't be met end it before any photo is looked at.
      allocate();
      if (avoidDuplicatePoses) await recognisePoses(assertWanted);
      const { pairs, poseGroups, warnings } = allocate();
      work.saveWorkspaceDraft({
        ...form(),
        pairs,
        poseGroups,
        allocationWarnings: warnings,
        allocationDirty: false,
        allocationMode: 'auto',
        allocationBatchId: newBatchId(),
      });
      draws = newDraws();
      // An earlier batch may be making all of them: the button is grey then.
      const { newPairs } = pairStates(form(), work.readPending(), work.clock.now());
      return `已分配${pairs.length}张${newPairs.length > 0 ? '，点击开始生成即可提交' : ''}。`;
    });
  }

  const unknownModels = () =>
    form().models.filter(({ id }) => form().poseGroups[id]?.status !== 'manual' && !signatures.has(id));

  async function recognisePoses(assertWanted: () => void): Promise<void> {
    detection = new AbortController();
    const { signal } = detection;
    const unknown = unknownModels();
    let done = 0;
    const tell = () => work.tellProgress(`已识别 ${done}/${unknown.length} 张模特图`);
    tell();
    const recognise = async ({ id, asset }: OutfitMaterial) => {
      const signature = await work
        .readAsset(asset)
        .then((photo) => detectPose(photo, signal))
        .catch(() => null);
      assertWanted();
      signatures.set(id, signature);
      done += 1;
      tell();
    };
    await runWithConcurrency(unknown, recognise, { concurrency: 2, assertCurrent: assertWanted });
  }

  const shownPending = () => {
    const { newer, older } = work.view.getState();
    return [...newer.pending, ...older.pending];
  };

  /** How many of the pictures that the next press makes the seller has already. */
  function countOwnOfPress(): number {
    const { garments, models, settings, allocationDirty, avoidDuplicatePoses } = form();
    const isPossible = models.length > 0 && totalOf(form()) <= mostPairs;
    if (allocationDirty && !isPossible) return 0;
    const next = allocationDirty ? { ...form(), pairs: allocate().pairs, allocationBatchId: 'next' } : form();
    // Where the press recognises poses first, these decide who comes: perhaps nobody whose picture is in work.
    const isOpen = allocationDirty && avoidDuplicatePoses && unknownModels().length > 0;
    const newPairs = isOpen ? next.pairs : pairStates(next, shownPending(), work.clock.now()).newPairs;
    const others = next.pairs.filter((pair) => !newPairs.includes(pair));
    const own = work.tasks.ownThings();
    let count = 0;
    for (const { id: garmentId } of garments) {
      const ordered = newPairs.filter((pair) => pair.garmentId === garmentId);
      let had = 0;
      for (const { id: modelId } of models) {
        const isOfModel = (pair: OutfitPair) => pair.garmentId === garmentId && pair.modelId === modelId;
        // Who wears what is drawn anew: a picture on any of them is as good.
        const most = allocationDirty ? ordered.length : ordered.filter(isOfModel).length;
        if (most === 0) continue;
        const thing = orderedOutfit(work.businessMode, settings, { garmentId, modelId });
        // Of several pictures of one piece on one model, the seller has those that aren't ordered now.
        const left = countOwn(own, [thing], true) - others.filter(isOfModel).length;
        had += Math.min(Math.max(left, 0), most);
      }
      count += Math.min(had, ordered.length);
    }
    return count;
  }

  /** Sends what needs a picture: all new pairs, or those that are named. */
  async function submit(pairIds?: readonly string[], isRegenerating = false): Promise<void> {
    const pressedAt = work.clock.now();
    /** It leaves them out, also where they come while poses are recognised. */
    const running = shownPending();
    if (!pairIds && form().allocationDirty) {
      await allocatePairs();
      if (form().allocationDirty) return;
    }
    await during('batch', '', async () => {
      work.readTasks();
      const outputDir = work.outputDir();
      if (!pairIds) work.keepNoted(withRunningPairs(form(), running));
      const arranged = form();
      const { settings } = arranged;
      refuseUnless(outputDir.trim() !== '', '请先选择保存目录');
      refuseUnless(work.canSave(), '当前环境无法保存生成结果，请在桌面客户端选择有效保存目录后再生成');
      work.assertOffered(settings);

      const pending = work.readPending();
      const { isProcessing, newPairs } = pairStates(arranged, pending, pressedAt);
      const orderable = isRegenerating ? arranged.pairs.filter((pair) => !isProcessing(pair)) : newPairs;
      const pairs = orderable.filter(({ id }) => pairIds?.includes(id) ?? true);
      const isDistinct = new Set(pairs.map(({ id }) => id)).size === pairs.length;
      refuseUnless(isDistinct, '配对记录重复，尚未提交；请调整组合');
      refuseUnless(pairs.length > 0, '请先选择新组合；已提交或已完成的组合会自动跳过');
      const batchId = arranged.allocationBatchId || newBatchId();
      const batch = { form: arranged, pairs, batchId, outputDir };
      const replaced = pending.filter(
        (request) => isUnsent(request) && (!pairIds || pairIds.includes(request.details?.outfitPairId ?? '')),
      );
      await work.send(settings.model, async (assertWanted) => {
        const requests = await buildBatch(work, batch, assertWanted);
        work.giveUp(replaced.map(({ id }) => id));
        return requests;
      });
      return '';
    });
  }

  return {
    ...work,
    refusalOfMore,
    addFiles,
    addAssets: (kind: MaterialKind, assets: readonly LibraryAsset[]) =>
      addMaterials(kind, async () => assets.map((asset) => ({ asset, name: asset.originalFileName || asset.name }))),
    removeMaterial(id: string): void {
      signatures.delete(id);
      change((given) => withoutMaterial(given, id));
    },

    setQuantity: (garmentId: string, count: number) => change((given) => withQuantity(given, garmentId, count)),
    setAllQuantities: (count: number) => change((given) => withAllQuantities(given, count)),
    setAvoidDuplicatePoses: (isOn: boolean) => change((given) => withPoseAvoidance(given, isOn)),
    setPoseGroup(modelId: string, text: string): void {
      // An emptied group is recognised anew.
      if (!text.trim()) signatures.delete(modelId);
      change((given) => withPoseGroup(given, modelId, text));
    },
    allocatePairs,

    togglePair: (garmentId: string, modelId: string) =>
      change((given) => withToggledPair(given, garmentId, modelId, newBatchId())),
    buildPairs: (mode: PairingMode) => change((given) => withBuiltPairs(given, mode, newBatchId())),
    removePair: (pairId: string) => change((given) => withoutPair(given, pairId, newBatchId())),

    changeSettings: (changes: Partial<OutfitSettings>) =>
      change((given) => {
        const offered = work.offeredTiers(changes.model ?? given.settings.model);
        return { ...given, settings: changedParameters(given.settings, changes, offered, '请选择换装流程支持的模型') };
      }),

    countOwnOfPress,
    submit: (pairIds?: readonly string[]) => submit(pairIds),
    /** Nobody knows what became of the last picture that was ordered of the pair, and it may have been paid for. */
    isLost(pairId: string): boolean {
      const { isLost } = pairStates(form(), shownPending(), work.clock.now());
      return form().pairs.some((pair) => pair.id === pairId && isLost(pair));
    },
    /** The picture of a pair once more, with the settings of the moment. */
    regenerate: (pairId: string) => submit([pairId], true),

    stop(): void {
      detection?.abort();
      work.stop();
    },
  };
}

export type OutfitWorkspace = ReturnType<typeof createOutfitWorkspace>;
