/** Tells long texts apart in few characters. Records and drafts that hold whole prompts fill the store. */
export function digest(text: string): string {
  return [0x01000193, 0x85ebca6b].map((factor) => hash(text, factor).toString(16).padStart(8, '0')).join('');
}

function hash(text: string, factor: number): number {
  let value = 0x811c9dc5;
  for (let index = 0; index < text.length; index += 1) {
    value = Math.imul(value ^ text.charCodeAt(index), factor);
    value ^= value >>> 15;
  }
  return value >>> 0;
}
