/** A file dropped beside a target would take the place of the whole page. */
export function refuseStrayDrops() {
  const refuse = (event: DragEvent) => {
    const isFile = event.dataTransfer?.types.includes('Files');
    const isTarget = event.target instanceof Element && event.target.matches('input[type="file"]:enabled');
    if (!event.dataTransfer || !isFile || isTarget || event.defaultPrevented) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  };
  window.addEventListener('dragover', refuse);
  window.addEventListener('drop', refuse);
}
