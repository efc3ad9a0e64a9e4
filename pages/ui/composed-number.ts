import type { NumberField } from '@base-ui/react/number-field';
import { type ComponentProps, type CompositionEvent, type InputEvent, useRef, useState } from 'react';
import type { useComposedText } from './composed-text.ts';

type Composing = CompositionEvent<HTMLInputElement>;
type NumberInput = ComponentProps<typeof NumberField.Input>;

/** Sellers with an input method type 。 for the decimal point. */
const withDecimalPoint = (text: string): string => text.replaceAll('。', '.');

/** As if it came from the keyboard: at the caret, or in place of what is marked. */
const type = (text: string) => document.execCommand('insertText', false, text);

/** Whether the mouse ends the composition. If anything stayed marked here then, the pressed field would get no caret. */
const isPressed = () => document.querySelector(':active') !== null;

const digits = '[\\d０-９零〇一二三四五六七八九]*';
const numberText = new RegExp(`^[-+]?${digits}[.．]?${digits}$`);

const hanDigits = '零一二三四五六七八九〇';

/** 8.0, ８ and 八 are all 8, and an emptied field counts as 0. NaN where a field would read only a part, as of 1,5. */
export const numberOf = (text: string): number =>
  Number(text.normalize('NFKC').replace(/\p{Script=Han}/gu, (digit) => String(hanDigits.indexOf(digit) % 10)));

/** Leaves everything as it is where that would be no number. */
function typeNumber({ value, selectionStart, selectionEnd }: HTMLInputElement, written: string) {
  const text = withDecimalPoint(written);
  const next = value.slice(0, selectionStart ?? 0) + text + value.slice(selectionEnd ?? 0);
  if (text !== '' && numberText.test(next)) type(text);
}

/**
 * For the text control of a number field. While an input method composes, the letters stay: refused one by one, they would
 * break the composition. Then its word is typed at once, or what was there is back as it was marked.
 */
export function useComposedNumber() {
  const before = useRef<{ text: string; marked: [from: number, to: number] }>(undefined);
  const [composing, setComposing] = useState<string>();

  return {
    ...(composing !== undefined && { value: composing }),
    onBeforeInput(event: InputEvent<HTMLInputElement>) {
      if (before.current || !event.data.includes('。')) return;
      event.preventDefault();
      typeNumber(event.currentTarget, event.data);
    },
    onPaste(event) {
      // The library would read the number up to there only.
      if (event.clipboardData.getData('text').includes('。')) event.preventBaseUIHandler();
    },
    onCompositionStart({ currentTarget: { value, selectionStart, selectionEnd } }: Composing) {
      before.current = { text: value, marked: [selectionStart ?? 0, selectionEnd ?? 0] };
    },
    onChange(event) {
      if (!before.current) return;
      event.preventBaseUIHandler();
      setComposing(event.currentTarget.value);
    },
    onCompositionEnd({ currentTarget: input, data }: Composing) {
      if (!before.current) return;
      const { text, marked } = before.current;
      before.current = undefined;
      setComposing(undefined);
      input.value = text;
      input.setSelectionRange(...marked);
      typeNumber(input, data);
      if (isPressed()) input.setSelectionRange(input.value.length, input.value.length);
    },
  } satisfies NumberInput;
}

/**
 * For fields of `type="number"`, which leave out 。 and don't say what is marked. Where a word of which nothing comes has left
 * the field empty, its number is back, and marked.
 */
export const withPointTyped = (number: string, text: ReturnType<typeof useComposedText>) => ({
  ...text,
  // As a text, 1 would take the place of 1.0 before the next digit is typed.
  value: text.value === '' ? '' : Number(text.value),
  onBeforeInput(event: InputEvent<HTMLInputElement>) {
    if (!event.data.includes('。')) return;
    event.preventDefault();
    type(withDecimalPoint(event.data));
  },
  onCompositionEnd(event: Composing) {
    const input = event.currentTarget;
    const isEmptied = input.value === '';
    if (isEmptied) input.value = number;
    text.onCompositionEnd(event);
    if (isEmptied && !isPressed()) input.select();
    if (event.data === '。') type('.');
  },
});
