import { useRef } from 'react';

interface FileChooserOptions {
  name: string;
  accept: string;
  multiple?: boolean;
  onFiles: (files: File[]) => void;
}

/** The file dialog of the computer, for any button of the page. Its input has to be rendered. */
export function useFileChooser({ name, accept, multiple = false, onFiles }: FileChooserOptions) {
  const input = useRef<HTMLInputElement>(null);
  return {
    open: () => input.current?.click(),
    input: (
      <input
        ref={input}
        type="file"
        hidden
        aria-label={name}
        accept={accept}
        multiple={multiple}
        onChange={({ currentTarget }) => {
          const files = [...(currentTarget.files ?? [])];
          currentTarget.value = ''; // the same file may come again
          if (files.length > 0) onFiles(files);
        }}
      />
    ),
  };
}
