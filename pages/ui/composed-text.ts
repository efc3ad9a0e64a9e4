import { type ChangeEvent, type CompositionEvent, type KeyboardEvent, useState } from 'react';

type TextElement = HTMLInputElement | HTMLTextAreaElement;

/**
 * Joins a text control with the value of its form. While an input method composes, the control keeps the half-typed
 * letters to itself: a form that trims, cuts or searches them would break the composition.
 */
export function useComposedText(value: string, onChange: (text: string) => void) {
  const [composing, setComposing] = useState<string>();
  return {
    value: composing ?? value,
    onChange: (event: ChangeEvent<TextElement>) => {
      const text = event.currentTarget.value;
      if ((event.nativeEvent as InputEvent).isComposing) setComposing(text);
      else onChange(text);
    },
    onCompositionEnd: (event: CompositionEvent<TextElement>) => {
      setComposing(undefined);
      onChange(event.currentTarget.value);
    },
  };
}

/** For `onKeyDown`: runs on Enter, but not when Enter only accepts a word of the input method or Shift asks for a new line. */
export function onEnter(run: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    run();
  };
}
