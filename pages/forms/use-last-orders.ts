import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { createLastOrders, type LastOrders } from '../core/tasks/last-orders.ts';

/** What the page has ordered last, as it stands now. */
export function useLastOrders(): LastOrders {
  const [orders] = useState(() => createLastOrders());
  useEffect(() => orders.follow(), [orders]);
  useStore(orders.known);
  return orders;
}
