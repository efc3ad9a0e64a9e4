import { useState } from 'react';
import type { Material } from './material.ts';

/** By the ids of pictures. */
type Numbers = Readonly<Record<string, number>>;

/** A place that names a picture by its number, such as 图1. */
interface Mention {
  number: number;
  /** The text up to its end, and from its beginning on: one of them outlasts any change elsewhere. */
  before: string;
  after: string;
  /** What the pictures were called when it was written. */
  numbers: Numbers;
}

/** Not where it counts, as in 每张图3秒. */
const pictureName = /(?<![每张])图片?\s*([\d０-９]+)/g;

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

function mentionsIn(text: string, { mentions }: Known, numbers: Numbers): Mention[] {
  const found = [...text.matchAll(pictureName)].map(({ 0: { length }, 1: digits = '', index }) => ({
    number: Number(digits.normalize('NFKC')),
    before: text.slice(0, index + length),
    after: text.slice(index),
  }));
  // Other words around the same numbers leave them as old as they are.
  const isSame =
    found.length === mentions.length && found.every(({ number }, place) => number === mentions[place]?.number);
  return found.map((mention, place) => {
    const { before, after } = mention;
    const earlier = isSame ? mentions[place] : mentions.find((one) => one.before === before || one.after === after);
    return { ...mention, numbers: earlier?.numbers ?? numbers };
  });
}
