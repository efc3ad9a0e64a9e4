import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { createLastOrders, type KnownOrders, type LastOrders } from '../core/tasks/last-orders.ts';

/** What the page has ordered last, as it stands now. `kept` is asked once for what earlier starts have ordered. */
export function useLastOrders(kept?: () => KnownOrders): LastOrders {
  const [orders] = useState(() => createLastOrders(undefined, kept?.()));
  useEffect(() => orders.follow(), [orders]);
  useStore(orders.known);
  return orders;
}
