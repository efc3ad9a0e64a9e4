/** As the browser gives a file that was saved anew since it was chosen. Of one that is gone it says `NotFoundError`. */
export function movedFile(name: string, type = '', reason = 'NotReadableError'): File {
  const arrayBuffer = () => Promise.reject(new DOMException('', reason));
  return Object.assign(new File(['x'], name, { type }), { arrayBuffer, slice: () => ({ arrayBuffer }) as never });
}
