/** As the browser gives a file that isn't where it was chosen, or was saved anew since. */
export function movedFile(name: string, type = ''): File {
  const arrayBuffer = () => Promise.reject(new DOMException('', 'NotReadableError'));
  return Object.assign(new File(['x'], name, { type }), { arrayBuffer, slice: () => ({ arrayBuffer }) as never });
}
