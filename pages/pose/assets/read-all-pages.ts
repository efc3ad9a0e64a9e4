/*
 * Follows cursors from the empty one until a page names no next, merging pages by key so that an
 * item seen again replaces its earlier copy.
 */
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { type ListReply, mergeListByKey } from './pose-lists.ts';

interface PagesToRead<Item> {
  readPage(cursor: string): Promise<ListReply<Item>>;
  keyOf(item: Item): string;
  /** Asked around each page. */
  isCurrent(): boolean;
  invalid: string;
  repeated: string;
}

/** The whole of a list that comes in pages. Undefined: nobody wants it any more. */
export async function readAllPages<Item>(pages: PagesToRead<Item>): Promise<Item[] | undefined> {
  const { readPage, keyOf, isCurrent, invalid, repeated } = pages;
  const seen = new Set<string>();
  let list: Item[] = [];
  let cursor = '';
  do {
    if (!isCurrent()) return undefined;
    const { items, nextCursor = '' } = await readPage(cursor);
    // Checked before the reply is judged, so an abandoned reading ends quietly even on an invalid
    // page.
    if (!isCurrent()) return undefined;
    refuseUnless(Array.isArray(items), invalid);
    list = mergeListByKey(list, items, keyOf);
    // Cursors '7', '9', '7' are refused at the third page; otherwise the loop would never end.
    refuseUnless(!nextCursor || !seen.has(nextCursor), repeated);
    seen.add(nextCursor);
    cursor = nextCursor;
  } while (cursor);
  return list;
}
