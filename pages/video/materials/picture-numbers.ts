import { useState } from 'react';
import type { Material } from './material.ts';

/** By the ids of pictures. */
type Numbers = Readonly<Record<string, number>>;

/** A place that names a picture by its number, such as 图1. */
interface Mention {
  number: number;
  start: number;
  end: number;
  /** What the pictures were called when it was written. */
  numbers: Numbers;
}

interface Known {
  text: string;
  mentions: readonly Mention[];
  /** What each picture was called first. */
  first: Numbers;
}

const nothing: Known = { text: '', mentions: [], first: {} };

/** What the seller has to know before a press: without one that was taken out, the next pictures have other numbers. */
export function useNumberWarning(text: string, pictures: readonly Material[]): string {
  const [known, setKnown] = useState(nothing);
  const ids = pictures.map(({ id }) => id);
  const now = followNumbers(known, text, ids);
  if (now !== known) setKnown(now);
  return namesOthers(now, ids) ? '参考图编号已变，请核对文字中提到的图片' : '';
}

/** What is known once the text or the pictures have changed; the same where they haven't. */
export function followNumbers(before: Known, text: string, ids: readonly string[]): Known {
  if (text === before.text && ids.every((id) => id in before.first)) return before;
  const numbers = Object.fromEntries(ids.map((id, index) => [id, index + 1]));
  const mentions = text === before.text ? before.mentions : mentionsIn(text, before, numbers);
  return { text, mentions, first: { ...numbers, ...before.first } };
}

/** Whether the text names a picture by a number that was another one's when it was written. */
export function namesOthers({ mentions, first }: Known, ids: readonly string[]): boolean {
  return mentions.some(({ number, numbers }) =>
    ids.some((id, index) => {
      const [was, is] = [numbers[id] ?? first[id], index + 1];
      return was !== is && (number === was || number === is);
    }),
  );
}

function mentionsIn(text: string, before: Known, numbers: Numbers): Mention[] {
  const found = [...text.matchAll(/图片?\s*([\d０-９]+)/g)].map(({ 0: { length }, 1: digits = '', index }) => ({
    number: Number(digits.normalize('NFKC')),
    start: index,
    end: index + length,
  }));
  // Other words around the same numbers leave them as old as they are.
  const isSame =
    found.length === before.mentions.length &&
    found.every(({ number }, place) => number === before.mentions[place]?.number);
  const [from, until] = changedPart(before.text, text);
  const grown = text.length - before.text.length;
  const old = ({ number, start, end }: Omit<Mention, 'numbers'>) => {
    const place = end <= from ? start : start >= until ? start - grown : -1;
    return before.mentions.find((mention) => mention.start === place && mention.number === number);
  };
  return found.map((mention, place) => ({
    ...mention,
    numbers: (isSame ? before.mentions[place] : old(mention))?.numbers ?? numbers,
  }));
}

/** Where the new text begins to differ from the old one, and from where on it is the same again. */
function changedPart(old: string, text: string): [from: number, until: number] {
  const most = Math.min(old.length, text.length);
  let from = 0;
  while (from < most && old[from] === text[from]) from++;
  let same = 0;
  while (same < most - from && old.at(-1 - same) === text.at(-1 - same)) same++;
  return [from, text.length - same];
}
