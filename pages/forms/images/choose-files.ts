/** The system's file chooser. It opens only within a few seconds after a press. */
export function chooseFiles(accept: string, onFiles: (files: File[]) => void, multiple = false): void {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = multiple;
  input.addEventListener('change', () => onFiles([...(input.files ?? [])]));
  input.click();
}
