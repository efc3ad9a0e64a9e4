import { bytesOf } from '../../bridge/read-arguments.ts';

// One message of the link between page and host: the length of its JSON part (4 bytes), the JSON, then the byte arrays
// that the JSON refers to. Both ends use this file. It keeps what the bridge's records hold: plain data and bytes.

const bytesMark = '\0bytes';
const undefinedMark = '\0undefined';

export function pack(value: unknown): Uint8Array<ArrayBuffer> {
  const parts: Uint8Array[] = [];
  let size = 0;

  // Before the JSON is written: there, Node's buffers would turn themselves into lists of numbers.
  function withoutBytes(value: unknown): unknown {
    if (typeof value === 'function') throw new TypeError('An object could not be cloned.');
    if (typeof value !== 'object' || value === null) return value;
    const bytes = bytesOf(value);
    if (bytes) {
      parts.push(bytes);
      size += bytes.length;
      return { [bytesMark]: [size - bytes.length, size] };
    }
    if (Array.isArray(value)) {
      return value.map((entry) => (entry === undefined ? { [undefinedMark]: true } : withoutBytes(entry)));
    }
    // Three times as fast as by way of the entries.
    const copy: Record<string, unknown> = { __proto__: null };
    for (const name of Object.keys(value)) copy[name] = withoutBytes(value[name as keyof typeof value]);
    return copy;
  }

  const json = new TextEncoder().encode(JSON.stringify(withoutBytes([value])));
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
  const withBytes = (_key: string, shown: unknown) => {
    if (typeof shown !== 'object' || shown === null) return shown;
    const place: [number, number] | undefined = Reflect.get(shown, bytesMark);
    if (place) return new Uint8Array(message.subarray(start + place[0], start + place[1]));
    return undefinedMark in shown ? undefined : shown;
  };
  // A look at every value of a long list would take longer than its JSON.
  const [value] = JSON.parse(text, text.includes('\\u0000') ? withBytes : undefined);
  return value;
}
