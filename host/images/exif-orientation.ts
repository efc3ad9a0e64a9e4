/**
 * Finds the orientation in a picture's EXIF data without decoding the picture. The segments of a
 * JPEG or the chunks of a PNG are walked first to cut out the TIFF block, whose first directory is
 * then searched for the orientation entry. Lengths and offsets are checked against the buffer
 * before they are followed, so damaged input ends in 1 and not in an exception.
 */
const upright = 1;
const orientationTag = 0x0112;
const shortType = 3;
const mostEntries = 4096;

/** How the picture is stored, 1 to 8: 1 is upright, and also the answer for anything absent or damaged. */
export function imageExifOrientation(bytes: Buffer): number {
  const tiff = bytes[0] === 0xff && bytes[1] === 0xd8 ? exifOfJpeg(bytes) : exifOfPng(bytes);
  return tiff ? orientationOfTiff(tiff) : upright;
}

function exifOfJpeg(bytes: Buffer): Buffer | undefined {
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at] === 0xff) {
    while (bytes[at] === 0xff) at++;
    const marker = bytes[at++] ?? 0;
    // Picture data or the end of the file follows, so the search stops here.
    if (marker === 0xda || marker === 0xd9) return undefined;
    // These markers stand alone; reading a length after them would throw the walk out of step.
    if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) continue;
    if (at + 2 > bytes.length) return undefined;
    const length = bytes.readUInt16BE(at);
    if (length < 2 || at + length > bytes.length) return undefined;
    const data = bytes.subarray(at + 2, at + length);
    if (marker === 0xe1 && length >= 8 && data.toString('latin1', 0, 6) === 'Exif\0\0') return data.subarray(6);
    at += length;
  }
  return undefined;
}

function exifOfPng(bytes: Buffer): Buffer | undefined {
  if (bytes.toString('latin1', 0, 8) !== '\x89PNG\r\n\x1a\n') return undefined;
  let at = 8;
  while (at + 12 <= bytes.length) {
    // Length, type and checksum take 12 bytes beside the data: a chunk at 8 with 26 bytes of data
    // ends at 46.
    const end = at + 12 + bytes.readUInt32BE(at);
    if (end > bytes.length) return undefined;
    if (bytes.toString('latin1', at + 4, at + 8) === 'eXIf') return bytes.subarray(at + 8, end - 4);
    at = end;
  }
  return undefined;
}

function orientationOfTiff(tiff: Buffer): number {
  const order = tiff.toString('latin1', 0, 2);
  if (tiff.length < 8 || (order !== 'II' && order !== 'MM')) return upright;
  const short = (at: number) => (order === 'II' ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at));
  const long = (at: number) => (order === 'II' ? tiff.readUInt32LE(at) : tiff.readUInt32BE(at));
  if (short(2) !== 42) return upright;
  const directory = long(4);
  if (directory < 8 || directory + 2 > tiff.length) return upright;
  const entries = short(directory);
  if (entries > mostEntries || directory + 2 + entries * 12 > tiff.length) return upright;
  for (let entry = directory + 2; entry < directory + 2 + entries * 12; entry += 12) {
    if (short(entry) === orientationTag && short(entry + 2) === shortType && long(entry + 4) === 1) {
      // A short value fills the first two of the four value bytes, in either byte order.
      const value = short(entry + 8);
      return value >= 1 && value <= 8 ? value : upright;
    }
  }
  return upright;
}
