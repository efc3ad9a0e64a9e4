/** False when there is nothing to copy. Throws when the clipboard refuses. */
export async function copyTextToClipboard(text: string): Promise<boolean> {
  if (!text.trim()) return false;
  await navigator.clipboard.writeText(text);
  return true;
}

/** Also where the clipboard refuses: the page then copies a selection. False when neither works. */
export async function copyByAnyMeans(text: string): Promise<boolean> {
  try {
    return await copyTextToClipboard(text);
  } catch {
    return copySelection(text);
  }
}

function copySelection(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.style.position = 'fixed';
  field.style.left = '-9999px';
  document.body.append(field);
  field.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
  }
}
