import { digest } from '../../core/base/digest.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import {
  createLastOrders,
  isPaidFor,
  type KnownOrders,
  type LastOrder,
  storedOrders,
} from '../../core/tasks/last-orders.ts';
import { repeatWarning, someMadeText } from '../../core/tasks/repeated-order.ts';
import type { Material } from '../workspace/materials.ts';
import type { PendingOfBoth } from '../workspace/view-values.ts';
import { type PoseEntry, poseEntryKey, poseSetKey } from './pose-entry.ts';
import type { PoseForm, PoseGenerationSettings } from './pose-form.ts';

/** What was ordered of the form already, as the form itself keeps it. */

/** The model in a piece of clothing in a pose. Where poses are drawn, any of those that are bound will do: `poses` names all. */
const pictureOf = (modelId = '', garmentId = '', poses = ''): string =>
  digest(JSON.stringify([modelId, garmentId, poses]));

/** Of poses that are taken in turn. */
function poseAt(pool: readonly PoseEntry[], place: number): string {
  const pose = pool[place % pool.length];
  return pose ? poseEntryKey(pose) : '';
}

/** What stands around the words is neither seen nor sent. */
const wishesOf = ({ prompt, model, resolution, ratio }: PoseGenerationSettings, words = prompt.trim()): string =>
  digest(JSON.stringify([words, model, resolution, ratio]));

/** Of orders that were placed before that was left out. */
const earlierWishesOf = (settings: PoseGenerationSettings): string => wishesOf(settings, settings.prompt);

/** What a request makes: in any of the poses that were bound, or in its own. */
const thingOf = ({ details }: StoredGenerationTask, poses = details?.poseGenerationPoseKey): string =>
  pictureOf(details?.poseModelAssetId, details?.poseGarmentAssetId, poses);

/** All that a press would order, in few characters. */
export function orderOf(form: PoseForm, wishes = wishesOf(form.settings)): string {
  const { model, garments, quantities, pool, settings } = form;
  const things = garments.flatMap(({ id, assetId }) =>
    Array.from({ length: quantities[id] ?? 0 }, (_, place) =>
      JSON.stringify([model?.assetId ?? '', assetId, `${place + 1}`]),
    ),
  );
  const { mode } = settings;
  const poses = pool.map(poseEntryKey);
  return digest(JSON.stringify([things.toSorted(), wishes, mode, mode === 'random' ? poses.toSorted() : poses]));
}

/** What an earlier press of the same form has left: nothing goes on with it before the next one. */
export function unsentOf(form: PoseForm, pending: PendingOfBoth): PendingOfBoth {
  const unsent = pending.filter(isUnsent);
  const orders = unsent.length > 0 ? [orderOf(form), orderOf(form, earlierWishesOf(form.settings))] : [];
  return unsent.filter(({ details }) => orders.includes(details?.poseOrder ?? ''));
}

type Tasks = readonly StoredGenerationTask[];

const lastOrders = (orders: KnownOrders, tasks: Tasks = [], dropped: Tasks = []) =>
  createLastOrders(
    {
      loadGenerationTasks: () => [...tasks],
      droppedGenerationTasks: () => [...dropped],
      watchGenerationTasks: () => () => {},
    },
    orders,
  );

/** With what has become of them by the list of tasks, and by what that has dropped. The same where this is nothing new. */
export function ordersAsListed(known: KnownOrders, tasks: Tasks, dropped: Tasks): KnownOrders {
  const orders = lastOrders(known, tasks, dropped);
  orders.follow();
  return orders.known.getState();
}

/** The same for the form. */
export function withOrdersAsListed(form: PoseForm, tasks: Tasks, dropped: Tasks): PoseForm {
  const orders = ordersAsListed(form.orders, tasks, dropped);
  return orders === form.orders ? form : { ...form, orders };
}

const idsOf = (orders: readonly LastOrder[] = []): string[] => orders.flatMap(({ requests }) => Object.keys(requests));

const failuresOf = (order: LastOrder | undefined): string[] =>
  Object.entries(order?.requests ?? {}).flatMap(([id, state]) => (state === 'failed' ? [id] : []));

/** With the same words and settings. One in vain counts where no other does. */
function lastAlike(own: readonly LastOrder[] = [], wishes: string): LastOrder | undefined {
  const alike = own.filter((order) => order.wishes === wishes);
  return alike.findLast(isPaidFor) ?? alike.findLast((order) => failuresOf(order).length > 0);
}

/** `taken` names failures with the requests that take their place, unless these are noted already. */
function withTaken(own: readonly LastOrder[], taken: ReadonlyMap<string, string>): LastOrder[] {
  const known = idsOf(own);
  return own.map(({ requests, wishes }) => {
    const now = Object.entries(requests).map(([id, state]) => {
      const other = taken.get(id) ?? id;
      return [known.includes(other) ? id : other, state];
    });
    return { requests: Object.fromEntries(now), wishes };
  });
}

/** Whoever orders no more of something than has failed of it completes its last order. */
function withPress(known: KnownOrders, ordered: ReadonlyMap<string, string[]>, wishes: string, isPosed: boolean) {
  const anew: { thing: string; id: string }[] = [];
  const taken = new Map<string, string>();
  for (const [thing, ids] of ordered) {
    const own = idsOf(known[thing]);
    const added = ids.filter((id) => !own.includes(id));
    const failures = failuresOf(lastAlike(known[thing], wishes));
    if (added.length > failures.length) anew.push(...ids.map((id) => ({ thing, id })));
    else for (const [place, id] of added.entries()) taken.set(failures[place] ?? '', id);
  }
  // What was ordered last stands last.
  const entries = Object.entries(known).toSorted(
    ([one], [other]) => Number(ordered.has(one)) - Number(ordered.has(other)),
  );
  // Made in the same pose, it is there for whoever binds others beside it, too.
  const now = entries.map(([thing, own]) => [thing, isPosed || ordered.has(thing) ? withTaken(own, taken) : own]);
  const orders = lastOrders(Object.fromEntries(now));
  orders.note(anew, wishes);
  return orders.known.getState();
}

/** Requests that the form keeps in mind, each under two things: what the seller takes from it may come back. */
const mostNoted = 2_000;

/** Notes what a press orders: each picture under all poses that are bound, and under its own. */
export function withOrdered(form: PoseForm, requests: Tasks): PoseForm {
  const wishes = wishesOf(form.settings);
  let { orders } = form;
  for (const bound of [poseSetKey(form.pool), undefined]) {
    const ordered = new Map<string, string[]>();
    for (const request of requests) {
      const thing = thingOf(request, bound);
      ordered.set(thing, [...(ordered.get(thing) ?? []), request.id]);
    }
    orders = withPress(orders, ordered, wishes, !bound);
  }
  const all = Object.entries(orders);
  const newest = new Set([...all.flatMap(([, own]) => idsOf(own)).slice(-mostNoted), ...requests.map(({ id }) => id)]);
  return { ...form, orders: Object.fromEntries(all.filter(([, own]) => idsOf(own).some((id) => newest.has(id)))) };
}

/** What was left and is sent now completes its order, and comes after what was ordered of the same pictures meanwhile. */
export function withRestSent(form: PoseForm, left: PendingOfBoth): PoseForm {
  const isOfRest = ({ requests }: LastOrder) => left.some(({ id }) => id in requests);
  const orders = Object.entries(form.orders).map(([thing, own]) => [
    thing,
    own.toSorted((one, other) => Number(isOfRest(one)) - Number(isOfRest(other))),
  ]);
  return withOrdered({ ...form, orders: Object.fromEntries(orders) }, left);
}

/** The last order of a piece with the same words and settings: in a pose, or with all that are bound. */
function ordersOfPieces({ model, pool, settings, orders }: PoseForm) {
  const [bound, wishes] = [poseSetKey(pool), wishesOf(settings)];
  return (garmentId: string, pose?: PoseEntry) => {
    const thing = pictureOf(model?.assetId, garmentId, pose ? poseEntryKey(pose) : bound);
    return { thing, last: lastAlike(orders[thing], wishes) };
  };
}

/**
 * The poses that a press takes for a piece. Whoever orders no more of it than has failed of its last order gets those that he
 * hasn't got, as long as there are enough, or else those that he has least of in that order.
 */
export function posesFor(form: PoseForm): (garment: Material) => readonly PoseEntry[] {
  const { quantities, pool } = form;
  const orderOf = ordersOfPieces(form);
  return ({ id, assetId }) => {
    const count = quantities[id] ?? 0;
    const { last } = orderOf(assetId);
    if (!last || count > failuresOf(last).length) return pool;
    const had = pool.map((pose) => {
      const own = orderOf(assetId, pose).last;
      const isOfLast = ([request, state]: [string, string]) => state !== 'failed' && request in last.requests;
      return own && isPaidFor(own) ? 1 + Object.entries(own.requests).filter(isOfLast).length : 0;
    });
    const most = had.toSorted((one, other) => one - other)[count - 1] ?? Number.POSITIVE_INFINITY;
    return pool.filter((_, place) => Number(had[place]) <= most);
  };
}

/** Stops at so many: this is asked with every letter. */
function hasMany<Item>(items: readonly Item[], count: number, fits: (item: Item) => boolean): boolean {
  let found = 0;
  return items.some((item) => {
    found += Number(fits(item));
    return found >= count;
  });
}

/** Under what the pictures of each piece may have been ordered before. */
function piecesOfPress(form: PoseForm) {
  const { garments, quantities, pool, settings } = form;
  const orderOf = ordersOfPieces(form);
  const isDrawn = settings.mode === 'random';
  return garments.map(({ id, assetId }) => {
    const poses = Array.from({ length: quantities[id] ?? 0 }, (_, place) => pool[place % pool.length]);
    const { thing: ofAll, last } = orderOf(assetId);
    const thingIn = (pose?: PoseEntry) => orderOf(assetId, pose).thing;
    const isMade = (pose?: PoseEntry) => isPaidFor(orderOf(assetId, pose).last);
    const failed = failuresOf(last).length;
    const isCompleted =
      poses.length <= failed && (isPaidFor(last) || hasMany(pool, poses.length, (pose) => !isMade(pose)));
    // Whoever adds a pose of his own has the others already.
    const isAdded = isDrawn && pool[0]?.source === 'custom' && !isCompleted && !isPaidFor(last);
    return {
      failed,
      things: poses.map((pose) => (isDrawn || isCompleted ? ofAll : thingIn(pose))),
      made: isAdded ? poses.filter(isMade).map(thingIn) : [],
    };
  });
}

/** What the next press would make and charge again: nothing of what it only completes. */
export function remadePictures(form: PoseForm): string {
  const pieces = piecesOfPress(form);
  const things = pieces.flatMap((piece) => piece.things);
  const wishes = wishesOf(form.settings);
  const orders = lastOrders(form.orders);
  const completed = [...new Set(things)].flatMap((thing) => {
    const last = lastAlike(form.orders[thing], wishes) ?? orders.lastOf(thing, wishes);
    const failures = failuresOf(last).map((id) => [id, 'failed']);
    const count = things.filter((other) => other === thing).length;
    return count > failures.length ? [] : [[thing, [{ requests: Object.fromEntries(failures), wishes }]]];
  });
  const shown = { things: [...things, ...pieces.flatMap(({ made }) => made)], wishes };
  const standing = lastOrders({ ...form.orders, ...Object.fromEntries(completed) }).standing(shown);
  // Of what has failed with other poses no count brings those that are missing.
  const someFailed = pieces.some(({ failed }) => failed > 0)
    ? '再次生成会重做并重新扣点，请只保留失败的服装和张数'
    : someMadeText;
  return repeatWarning(standing, someFailed);
}

/** The same before a press that sends what was left. What the form has forgotten had to make room for later orders. */
export function remadeWithRest(form: PoseForm, left: PendingOfBoth): string {
  const bound = form.settings.mode === 'random' ? poseSetKey(form.pool) : undefined;
  const things = left.map((request) => thingOf(request, bound));
  const own = Object.fromEntries(Object.entries(form.orders).filter(([thing]) => things.includes(thing)));
  const known = idsOf(Object.values(own).flat());
  const isRemade = left.some(({ id }) => !known.includes(id)) || lastOrders(own).isPaidElsewhere(left);
  return isRemade ? someMadeText : '';
}

/** As the draft keeps them. Earlier versions wrote the wishes out, and knew a picture by its number. */
export function storedPictures(stored: unknown, { settings, pool }: Pick<PoseForm, 'settings' | 'pool'>): KnownOrders {
  const [earlier, now] = [earlierWishesOf(settings), wishesOf(settings)];
  const presentWishes = (wishes: string) => {
    const short = wishes.startsWith('[') ? digest(wishes) : wishes;
    return short === earlier ? now : short;
  };
  const thingsNow = (thing: string): string[] => {
    if (!thing.startsWith('[')) return [thing];
    const [modelId, garmentId, number] = JSON.parse(thing);
    return [poseAt(pool, number - 1), poseSetKey(pool)].map((poses) => pictureOf(modelId, garmentId, poses));
  };
  const known = new Map<string, Record<string, LastOrder>>();
  for (const [thing, orders] of Object.entries(storedOrders(stored))) {
    for (const [place, order] of [...orders.entries()].toReversed()) {
      const wishes = presentWishes(order.wishes);
      // What was ordered last of each number belongs together.
      const later = orders.slice(place).filter((other) => presentWishes(other.wishes) === wishes);
      const key = `${later.length} ${wishes}`;
      for (const one of thingsNow(thing)) {
        const own = known.get(one) ?? {};
        own[key] = { wishes, requests: { ...own[key]?.requests, ...order.requests } };
        known.set(one, own);
      }
    }
  }
  return Object.fromEntries([...known].map(([thing, orders]) => [thing, Object.values(orders).toReversed()]));
}
