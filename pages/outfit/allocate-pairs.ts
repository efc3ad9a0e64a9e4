import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../core/contracts/whole-number.ts';
import { mostPairs, type OutfitItem, type OutfitPair, outfitPair } from './pairs.ts';

/** How a model stands, as it was recognised or set by hand. Models of one group count as one pose. */
export interface OutfitPoseGroup {
  group: string;
  status: 'detected' | 'manual' | 'unrecognized';
  message?: string;
}

export type OutfitPoseGroups = Readonly<Record<string, OutfitPoseGroup>>;

export interface AllocationWish {
  garments: readonly OutfitItem[];
  models: readonly OutfitItem[];
  /** How many pictures each piece gets. */
  quantities: Readonly<Record<string, number>>;
  /** No piece shows the same pose twice, as long as there are others. */
  avoidDuplicatePoses: boolean;
  poseGroups: OutfitPoseGroups;
  random?: () => number;
}

interface OutfitAllocation {
  pairs: OutfitPair[];
  /** What could not be kept to. */
  warnings: string[];
}

/** Gives each piece its models: those that nobody has had yet come first, then other poses, then those used least. */
export function allocateOutfitPairs(wish: AllocationWish): OutfitAllocation {
  const { garments, models, quantities, avoidDuplicatePoses, poseGroups, random = Math.random } = wish;
  const counts = checkedCounts(garments, models, quantities);
  const shuffled = shuffle(models, random);
  const poseOf = ({ id }: OutfitItem) => {
    const group = recognisedGroup(poseGroups[id]);
    return group ? `pose:${group}` : `image:${id}`;
  };

  const warnings: string[] = [];
  const unrecognised = models.filter(({ id }) => !recognisedGroup(poseGroups[id])).length;
  if (avoidDuplicatePoses && unrecognised > 0) {
    warnings.push(
      `${unrecognised}张模特图未识别出可靠姿势，暂按独立图片参与；可手动设置姿势组，不能保证这些图片的姿势不重复。`,
    );
  }

  const pairs: OutfitPair[] = [];
  const usesInBatch = new Tally();
  for (const [place, garment] of garments.entries()) {
    const count = counts[place] ?? 0;
    const uses = new Tally();
    const poseUses = new Tally();
    for (let made = 0; made < count; made += 1) {
      const unusedInBatch = shuffled.filter(({ id }) => usesInBatch.of(id) === 0);
      const unusedHere = shuffled.filter(({ id }) => uses.of(id) === 0);
      const candidates = [unusedInBatch, unusedHere, shuffled].find((list) => list.length > 0) ?? [];
      const model = leastUsed(candidates, (one) => [
        avoidDuplicatePoses ? poseUses.of(poseOf(one)) : uses.of(one.id),
        uses.of(one.id),
        usesInBatch.of(one.id),
      ]);
      if (!model) break;
      const use = uses.add(model.id);
      usesInBatch.add(model.id);
      poseUses.add(poseOf(model));
      pairs.push(outfitPair(garment.id, model.id, use > 1 ? use : undefined));
    }
    const name = `第${place + 1}个颜色`;
    if (count > uses.size) {
      warnings.push(
        `${name}需要${count}张，可用模特${models.length}张；其中${count - uses.size}张轮换复用模特，仍按填写数量生成。`,
      );
    }
    if (avoidDuplicatePoses && count > poseUses.size) {
      warnings.push(`${name}可用姿势组不足，${count - poseUses.size}张会轮换复用姿势；可补充模特或调整数量。`);
    }
  }
  return { pairs, warnings };
}

function checkedCounts(
  garments: readonly OutfitItem[],
  models: readonly OutfitItem[],
  quantities: AllocationWish['quantities'],
): number[] {
  for (const items of [garments, models]) {
    const ids = items.map(({ id }) => id);
    const areNamed = ids.every((id) => typeof id === 'string' && id.trim() !== '') && new Set(ids).size === ids.length;
    refuseUnless(areNamed, '素材标识为空或重复');
  }
  const counts = garments.map(({ id }) => quantities[id] ?? 0);
  refuseUnless(
    counts.every((count) => isWholeNumber(count, 0, mostPairs)),
    '每个颜色的生成数量须为0–100的整数',
  );
  const total = counts.reduce((sum, count) => sum + count, 0);
  refuseUnless(total <= mostPairs, '单批最多生成100张，请调整各颜色数量或分批生成');
  refuseUnless(total === 0 || models.length > 0, '请先添加至少一张模特图片');
  return counts;
}

/** '' for a model whose pose nobody knows: it counts as a pose of its own. */
function recognisedGroup(entry: OutfitPoseGroup | undefined): string {
  return entry && entry.status !== 'unrecognized' ? entry.group.trim() : '';
}

/** Every order is equally likely. */
export function shuffle<Item>(items: readonly Item[], random: () => number): Item[] {
  const shuffled = [...items];
  for (let last = shuffled.length - 1; last > 0; last -= 1) {
    const chosen = Math.floor(random() * (last + 1));
    [shuffled[last], shuffled[chosen]] = [shuffled[chosen] as Item, shuffled[last] as Item];
  }
  return shuffled;
}

/** The first of those with the lowest uses; the earlier numbers decide first. */
function leastUsed<Item>(items: readonly Item[], usesOf: (item: Item) => number[]): Item | undefined {
  let best: { item: Item; uses: number[] } | undefined;
  for (const item of items) {
    const uses = usesOf(item);
    const difference = best ? uses.map((use, place) => use - (best?.uses[place] ?? 0)).find(Boolean) : -1;
    if ((difference ?? 0) < 0) best = { item, uses };
  }
  return best?.item;
}

/** How often each name has come. */
class Tally {
  readonly #counts = new Map<string, number>();

  get size(): number {
    return this.#counts.size;
  }

  of(name: string): number {
    return this.#counts.get(name) ?? 0;
  }

  add(name: string): number {
    this.#counts.set(name, this.of(name) + 1);
    return this.of(name);
  }
}
