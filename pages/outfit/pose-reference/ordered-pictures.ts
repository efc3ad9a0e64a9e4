import { digest } from '../../core/base/digest.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import {
  type KnownOrders,
  type LastOrder,
  type LastOrders,
  type ShownOrder,
  storedOrders,
} from '../../core/tasks/last-orders.ts';
import { repeatWarning, someMadeText } from '../../core/tasks/repeated-order.ts';
import type { PendingOfBoth } from '../workspace/view-values.ts';
import { ordersAsListed, ordersOf, requestsOf } from './orders-as-listed.ts';
import { poseEntryKey } from './pose-entry.ts';
import type { PoseForm, PoseGenerationSettings } from './pose-form.ts';

/** What was ordered of the form already, as the form itself keeps it. */

/** A picture is the model in a piece of clothing; each piece has its own numbers. */
const pictureOf = (modelId = '', garmentId = '', number = '') => JSON.stringify([modelId, garmentId, number]);

/** The same by its pose, in few characters. Each comes once more when all have come. */
const posedPicture = ({ model, pool }: PoseForm, garmentId = '', pose = '', number = 1) =>
  digest(JSON.stringify([model?.assetId, garmentId, pose, Math.ceil(number / pool.length)]));

/** What stands around the words is neither seen nor sent. */
const wishesOf = ({ prompt, model, resolution, ratio }: PoseGenerationSettings, words = prompt.trim()): string =>
  digest(JSON.stringify([words, model, resolution, ratio]));

/** Of orders that were placed before that was left out. */
const earlierWishesOf = (settings: PoseGenerationSettings): string => wishesOf(settings, settings.prompt);

/** The first pictures of a piece. */
const firstPictures = ({ model }: PoseForm, garmentId: string, count: number): string[] =>
  Array.from({ length: count }, (_, place) => pictureOf(model?.assetId, garmentId, `${place + 1}`));

/** The same by their poses, where these are taken in turn. */
const firstPosed = (form: PoseForm, garmentId: string, count: number): string[] =>
  Array.from({ length: count }, (_, place) => {
    const pose = form.pool[place % form.pool.length];
    return posedPicture(form, garmentId, pose && poseEntryKey(pose), place + 1);
  });

function shownOrder(form: PoseForm, picturesOf = firstPictures): ShownOrder {
  const { garments, quantities, settings } = form;
  return {
    things: garments.flatMap(({ id, assetId }) => picturesOf(form, assetId, quantities[id] ?? 0)),
    wishes: wishesOf(settings),
  };
}

/** Pictures that the form keeps in mind beside its own: what the seller takes from it may come back. */
const mostOthers = 200;

/** All that a press would order, in few characters. */
export function orderOf(form: PoseForm, wishes = wishesOf(form.settings)): string {
  const { things } = shownOrder(form);
  const { mode } = form.settings;
  const poses = form.pool.map(poseEntryKey);
  return digest(JSON.stringify([things.toSorted(), wishes, mode, mode === 'random' ? poses.toSorted() : poses]));
}

/** What an earlier press of the same form has left: nothing goes on with it before the next one. */
export function unsentOf(form: PoseForm, pending: PendingOfBoth): PendingOfBoth {
  const unsent = pending.filter(isUnsent);
  const orders = unsent.length > 0 ? [orderOf(form), orderOf(form, earlierWishesOf(form.settings))] : [];
  return unsent.filter(({ details }) => orders.includes(details?.poseOrder ?? ''));
}

/** Notes what a press orders. */
export function withOrdered(form: PoseForm, requests: readonly StoredGenerationTask[]): PoseForm {
  const { things, wishes } = shownOrder(form);
  const known = Object.entries(form.orders);
  const others = known.filter(([thing]) => !things.includes(thing)).slice(-mostOthers);
  const own = known.filter(([thing]) => things.includes(thing));
  const orders = ordersOf(Object.fromEntries([...others, ...own]));
  orders.note(
    requests.map(({ id, details }) => ({
      id,
      thing: pictureOf(details?.poseModelAssetId, details?.poseGarmentAssetId, details?.poseGarmentOutputNumber),
    })),
    wishes,
  );
  const pictures = orders.known.getState();
  const poses = new Map(Object.entries(form.orderedPoses));
  for (const { id, details } of requests) {
    const { poseGarmentAssetId, poseGenerationPoseKey, poseGarmentOutputNumber } = details ?? {};
    // What was left and is sent now is the newest.
    poses.delete(id);
    poses.set(id, posedPicture(form, poseGarmentAssetId, poseGenerationPoseKey, Number(poseGarmentOutputNumber)));
  }
  const ids = new Set(requestsOf(Object.values(pictures).flat()).map(([id]) => id));
  return { ...form, orders: pictures, orderedPoses: Object.fromEntries([...poses].filter(([id]) => ids.has(id))) };
}

/** What was left and is sent now comes after what was ordered of the same pictures meanwhile. */
export function withRestSent(form: PoseForm, left: PendingOfBoth): PoseForm {
  const isOfRest = ({ requests }: LastOrder) => left.some(({ id }) => id in requests);
  const others = Object.entries(form.orders).map(([picture, known]) => [
    picture,
    known.filter((order) => !isOfRest(order)),
  ]);
  return withOrdered({ ...form, orders: Object.fromEntries(others) }, left);
}

/** The same form where the tasks say nothing new, nor those that the list has dropped. */
export function withOrdersAsListed(
  form: PoseForm,
  tasks: readonly StoredGenerationTask[],
  dropped: readonly StoredGenerationTask[],
): PoseForm {
  const orders = ordersAsListed(form.orders, tasks, dropped);
  return orders === form.orders ? form : { ...form, orders };
}

/** What the next press would make and charge again. */
export function remadePictures(form: PoseForm): string {
  const orders = ordersOf(form.orders);
  const shown = shownOrder(form);
  const standing = orders.standing(shown);
  if (form.settings.mode === 'sequence') {
    // Of what earlier versions have ordered the number alone is known.
    const isPosed = (thing: string) =>
      Object.keys(orders.lastOf(thing, shown.wishes)?.requests ?? {}).some((id) => id in form.orderedPoses);
    const { gone } = orders.standing({ ...shown, things: shown.things.filter((thing) => !isPosed(thing)) });
    const warning = repeatWarning({ ...standing, gone }, '再次生成会重做并重新扣点，请只保留失败的服装和姿势');
    const made = madePoses(form);
    const isGone = shownOrder(form, firstPosed).things.some((thing) => made.get(thing) === 'gone');
    return warning || (isGone ? someMadeText : '');
  }
  // Asked with every letter that is typed.
  const gone = standing.gone && orders.standing(missingFirst(form, orders)).gone;
  return repeatWarning({ ...standing, gone }, '再次生成会重做并重新扣点，请只保留失败的服装和张数');
}

/** The same before a press that sends what was left. What the form has forgotten had to make room for later orders. */
export function remadeWithRest(form: PoseForm, left: PendingOfBoth): string {
  const { orders, orderedPoses, settings } = form;
  const known = new Map(requestsOf(Object.values(orders).flat()));
  const made = settings.mode === 'sequence' ? madePoses(form) : undefined;
  const isRemade =
    left.some(({ id }) => !known.has(id) || made?.has(orderedPoses[id] ?? '')) ||
    ordersOf(orders).isPaidElsewhere(left);
  return isRemade ? someMadeText : '';
}

/**
 * What the last request for each picture in its pose has made, or may. Poses that are taken in turn get other numbers when the
 * seller takes some away.
 */
function madePoses({ settings, orders, orderedPoses }: PoseForm): ReadonlyMap<string, string> {
  const wishes = wishesOf(settings);
  const alike = Object.values(orders).flatMap((own) => own.filter((order) => order.wishes === wishes));
  const made = new Map(requestsOf(alike).filter(([, state]) => !['unlisted', 'unsent', 'failed'].includes(state)));
  return new Map(
    Object.entries(orderedPoses).flatMap(([id, pose]) => {
      const state = made.get(id);
      return state ? [[pose, state] as const] : [];
    }),
  );
}

/** Whoever orders as many as have failed makes these, whatever their numbers, and nothing again that is gone. */
function missingFirst(form: PoseForm, orders: LastOrders): ShownOrder {
  const wishes = wishesOf(form.settings);
  const hasFailed = (thing: string) => {
    const { failed, paid } = orders.standing({ things: [thing], wishes });
    return failed > 0 && paid === 0;
  };
  return shownOrder(form, (_, garmentId, count) => {
    const missing = firstPictures(form, garmentId, 100).filter(hasFailed);
    return [...new Set([...missing, ...firstPictures(form, garmentId, count)])].slice(0, count);
  });
}

/** As the draft keeps them. Earlier versions wrote the wishes out. */
export function storedPictures(stored: unknown, settings: PoseGenerationSettings): KnownOrders {
  const [earlier, now] = [earlierWishesOf(settings), wishesOf(settings)];
  const presentWishes = (wishes: string) => {
    const short = wishes.startsWith('[') ? digest(wishes) : wishes;
    return short === earlier ? now : short;
  };
  return Object.fromEntries(
    Object.entries(storedOrders(stored)).map(([picture, orders]) => [
      picture,
      orders.map(({ requests, wishes }) => ({ requests, wishes: presentWishes(wishes) })),
    ]),
  );
}
