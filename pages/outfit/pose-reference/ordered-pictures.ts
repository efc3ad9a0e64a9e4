import { digest } from '../../core/base/digest.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isUnsent } from '../../core/tasks/image-requests/pending-request.ts';
import {
  createLastOrders,
  type KnownOrders,
  type LastOrder,
  type ShownOrder,
  storedOrders,
} from '../../core/tasks/last-orders.ts';
import { repeatWarning, someMadeText } from '../../core/tasks/repeated-order.ts';
import { isMadeGood } from '../../core/tasks/store/task-records.ts';
import type { PendingOfBoth } from '../workspace/view-values.ts';
import { poseEntryKey } from './pose-entry.ts';
import type { PoseForm, PoseGenerationSettings } from './pose-form.ts';

/** What was ordered of the form already, as the form itself keeps it. */

const ordersOf = (orders: KnownOrders, tasks: readonly StoredGenerationTask[]) =>
  createLastOrders({ loadGenerationTasks: () => [...tasks], watchGenerationTasks: () => () => {} }, orders);

/** A picture is the model in a piece of clothing; each piece has its own numbers. */
const pictureOf = (modelId = '', garmentId = '', number = '') => JSON.stringify([modelId, garmentId, number]);

/** What stands around the words is neither seen nor sent. */
const wishesOf = ({ prompt, model, resolution, ratio }: PoseGenerationSettings, words = prompt.trim()): string =>
  digest(JSON.stringify([words, model, resolution, ratio]));

/** Of orders that were placed before that was left out. */
const earlierWishesOf = (settings: PoseGenerationSettings): string => wishesOf(settings, settings.prompt);

function shownOrder({ model, garments, quantities, settings }: PoseForm): ShownOrder {
  return {
    things: garments.flatMap(({ id, assetId }) =>
      Array.from({ length: quantities[id] ?? 0 }, (_, place) => pictureOf(model?.assetId, assetId, `${place + 1}`)),
    ),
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
  const orders = ordersOf(Object.fromEntries([...others, ...own]), []);
  orders.note(
    requests.map(({ id, details }) => ({
      id,
      thing: pictureOf(details?.poseModelAssetId, details?.poseGarmentAssetId, details?.poseGarmentOutputNumber),
    })),
    wishes,
  );
  return { ...form, orders: orders.known.getState() };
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

/** The same form where the tasks say nothing new. */
export function withOrdersAsListed(form: PoseForm, tasks: readonly StoredGenerationTask[]): PoseForm {
  const orders = ordersOf(form.orders, asMadeGood(tasks));
  orders.follow();
  const known = orders.known.getState();
  return known === form.orders ? form : { ...form, orders: known };
}

/**
 * Whoever orders a failed picture alone gets it as the first, and the failure had another number. Once it is made good it counts
 * like the request that has done so. Where the card of that one is closed, what the form knows already stands.
 */
function asMadeGood(tasks: readonly StoredGenerationTask[]): StoredGenerationTask[] {
  const listed = new Map(tasks.map((task) => [task.id, task]));
  const counting = (task?: StoredGenerationTask): StoredGenerationTask | undefined =>
    task && isMadeGood(task) ? counting(listed.get(task.madeGoodBy ?? '')) : task;
  return tasks.flatMap((task) => {
    const other = counting(task);
    return other ? { ...other, id: task.id } : [];
  });
}

/** The same before a press that sends what was left. What the form has forgotten had to make room for later orders. */
export function remadeWithRest({ orders }: PoseForm, left: PendingOfBoth): string {
  const known = new Set(Object.values(orders).flatMap((own) => own.flatMap(({ requests }) => Object.keys(requests))));
  const isRemade = left.some(({ id }) => !known.has(id)) || ordersOf(orders, []).isPaidElsewhere(left);
  return isRemade ? someMadeText : '';
}

/** What the next press would make and charge again. */
export const remadePictures = (form: PoseForm): string =>
  repeatWarning(
    ordersOf(form.orders, []).standing(shownOrder(form)),
    `再次生成会重做并重新扣点，请只保留失败的服装和${form.settings.mode === 'sequence' ? '姿势' : '张数'}`,
  );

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
