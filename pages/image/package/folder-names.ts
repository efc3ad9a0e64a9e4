/** The host cuts longer names, and with them what tells two products apart. */
const longestName = 80;
const longestProductName = 60;
const noName = '未命名商品';

const twoDigits = (value: number) => String(value).padStart(2, '0');

const dateParts = (time: Date) => [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())];
const timeParts = (time: Date) => [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits);

/** Local date and time with the offset of the time zone, such as 2026-03-05T14:07:09+08:00. */
export function localIsoTime(time = new Date()): string {
  const offset = -time.getTimezoneOffset();
  const [hours = 0, minutes = 0] = [Math.floor(Math.abs(offset) / 60), Math.abs(offset) % 60];
  const zone = `${offset < 0 ? '-' : '+'}${twoDigits(hours)}:${twoDigits(minutes)}`;
  return `${dateParts(time).join('-')}T${timeParts(time).join(':')}${zone}`;
}

const packageFolderStamp = (time: Date): string => `${dateParts(time).join('')}_${timeParts(time).join('')}`;

export function safeProductFolderName(productName: string, longest = longestProductName): string {
  const name = productName
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system takes them
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return name.slice(0, longest).trim() || noName;
}

/** The folder of a product. `ending` tells the products of one batch apart, so only the name is ever shortened. */
export function packageFolderName(productName: string, time: Date, ending = ''): string {
  const end = `_${packageFolderStamp(time)}${ending}`;
  return safeProductFolderName(productName, Math.min(longestProductName, longestName - end.length)) + end;
}
