/**
 * Opens pictures. It is loaded with the first one. It draws no SVG, whatever other kind a file claims to be: a short one can
 * keep it busy for ever.
 */
export async function imageLibrary() {
  const { default: sharp } = await import('sharp');
  sharp.block({ operation: ['VipsForeignLoadSvg'] });
  return sharp;
}
