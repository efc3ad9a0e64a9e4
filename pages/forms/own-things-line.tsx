import { useSyncExternalStore } from 'react';
import { countOwn, type OwnThings } from '../core/tasks/store/own-things.ts';
import { ownThings, watchGenerationTasks } from '../core/tasks/store/task-store.ts';
import { Message } from '../ui/index.ts';

type Words =
  | { unit: '张' | '项' | '条' | '个商品'; drawn?: undefined }
  /** The service draws anew from the same words. */
  | { drawn: '图片' | '视频'; unit?: undefined };

export type OwnThingsLineProps = Words & {
  /** What the next press orders (`thingKey`), each as often as it makes it. */
  things: readonly string[];
  /** Of a page that has a list of its own. */
  own?: OwnThings;
};

/** Right above the main button: how much of what the next press makes the seller has already. It bars nothing. */
export function OwnThingsLine({ things, own, ...words }: OwnThingsLineProps) {
  const listed = useSyncExternalStore(watchGenerationTasks, ownThings);
  return <OwnCountLine count={countOwn(own ?? listed, things, words.drawn !== undefined)} {...words} />;
}

/** The same, of a page that counts by itself. */
export function OwnCountLine({ count, unit, drawn }: Words & { count: number }) {
  const text = drawn
    ? `同样要求的${drawn}已有 ${count} ${drawn === '图片' ? '张' : '条'}（含处理中、未保存），新${drawn}另外扣点`
    : `其中 ${count} ${unit}已有（含处理中、未保存），再次生成会重新扣点`;
  return (
    <Message bare className="hint">
      {count > 0 && text}
    </Message>
  );
}
