import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { createLastOrders, type KnownOrders, type LastOrders } from '../core/tasks/last-orders.ts';
import { createLastingOrders, type OrderPlace } from '../core/tasks/lasting-orders.ts';

/** What the page has ordered last, as it stands now. `kept` is asked once for what earlier starts have ordered. */
export const useLastOrders = (kept?: () => KnownOrders): LastOrders =>
  useFollowedOrders(() => createLastOrders(undefined, kept?.()));

/** The same of a page that goes on with what an earlier start has left unsent. */
export const useLastingOrders = (place: OrderPlace): LastOrders => useFollowedOrders(() => createLastingOrders(place));

function useFollowedOrders(create: () => LastOrders): LastOrders {
  const [orders] = useState(create);
  useEffect(() => orders.follow(), [orders]);
  useStore(orders.known);
  return orders;
}
