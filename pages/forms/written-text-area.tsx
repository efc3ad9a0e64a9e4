import { useLayoutEffect, useRef } from 'react';
import { TextArea, type TextAreaProps } from '../ui/index.ts';
import { withWritten } from './written-text.ts';

/** A text that the service may write while the seller types in it. */
export function WrittenTextArea({ value, onChange, ...rest }: Omit<TextAreaProps, 'ref'>) {
  const area = useOwnCursor();
  /** The input method gives its text only at its end, and knows nothing of what has been written since. */
  const composedOn = useRef<string>(undefined);

  function edit(text: string): void {
    const before = composedOn.current ?? value;
    composedOn.current = undefined;
    onChange(withWritten(text, value.startsWith(before) ? value.slice(before.length).trim() : value));
  }

  return (
    <TextArea
      {...rest}
      ref={area}
      value={value}
      onCompositionStart={() => {
        composedOn.current = value;
      }}
      onChange={edit}
    />
  );
}

/** Text that comes in below doesn't take the cursor along. */
function useOwnCursor() {
  const area = useRef<HTMLTextAreaElement>(null);
  const place = area.current?.selectionEnd;
  useLayoutEffect(() => {
    if (place !== undefined && area.current?.selectionEnd !== place) area.current?.setSelectionRange(place, place);
  });
  return area;
}
