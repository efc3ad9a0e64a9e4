import { type Fields, isRecord } from '../base/read-first.ts';
import { Refusal } from '../base/refusal.ts';

/** The value when it is an object with named fields, else nothing. */
export function record(value: unknown): Fields | undefined {
  return isRecord(value) ? value : undefined;
}

/** Null counts as present. A key that holds undefined is absent: it would not survive being stored or sent. */
export function isPresent(source: Fields, key: string): boolean {
  return source[key] !== undefined;
}

/** What a request may carry is listed; anything else may be a price or a field that only the service sets. */
export function allowedKeys(value: Fields, keys: readonly string[]): void {
  if (Object.keys(value).some((key) => !keys.includes(key))) {
    throw new Refusal('图片/视频请求含未登记或服务端保留字段，请重新获取生成参数');
  }
}
