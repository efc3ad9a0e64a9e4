import { bytesOf } from '../../bridge/read-arguments.ts';

// One message of the link between page and host: the length of its JSON part (4 bytes), the JSON, then the byte arrays
// that the JSON refers to. Both ends use this file. It keeps what the bridge's records hold: plain data and bytes.

const bytesMark = '\0bytes';
const undefinedMark = '\0undefined';

export function pack(value: unknown): Uint8Array<ArrayBuffer> {
  const parts: Uint8Array[] = [];
  let size = 0;
  const text = JSON.stringify([value], function (this: Record<string, unknown>, key, shown) {
    // Taken from its owner, because Node's buffers have turned themselves into number lists by now.
    const original = this[key];
    const bytes = bytesOf(original);
    if (bytes) {
      parts.push(bytes);
      size += bytes.length;
      return { [bytesMark]: [size - bytes.length, size] };
    }
    if (typeof original === 'function') throw new TypeError('An object could not be cloned.');
    return original === undefined && Array.isArray(this) ? { [undefinedMark]: true } : shown;
  });

  const json = new TextEncoder().encode(text);
  const message = new Uint8Array(4 + json.length + size);
  new DataView(message.buffer).setUint32(0, json.length);
  message.set(json, 4);
  let at = 4 + json.length;
  for (const part of parts) {
    message.set(part, at);
    at += part.length;
  }
  return message;
}

export function unpack(message: Uint8Array): unknown {
  const start = 4 + new DataView(message.buffer, message.byteOffset).getUint32(0);
  const text = new TextDecoder().decode(message.subarray(4, start));
  const [value] = JSON.parse(text, (_key, shown) => {
    if (typeof shown !== 'object' || shown === null) return shown;
    const place = shown[bytesMark];
    if (place) return new Uint8Array(message.subarray(start + place[0], start + place[1]));
    return undefinedMark in shown ? undefined : shown;
  });
  return value;
}
