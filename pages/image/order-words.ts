import type { Ends, PressCounts } from '../core/tasks/older-tasks.ts';

/** What a page says of a press on the older road, while its pictures come and once they are there. */
export interface OrderWords {
  starting: string;
  accepted: (count: number) => string;
  /** The next press may come. */
  allAnswered?: string;
  made: (count: number) => string;
  done: string;
}

export function progressText(words: OrderWords, { accepted, answered, made }: PressCounts, total: number): string {
  if (answered < total) return accepted > 0 ? words.accepted(accepted) : words.starting;
  return made > 0 ? words.made(made) : (words.allAnswered ?? words.accepted(accepted));
}

export function endText({ done }: OrderWords, { saved, open, failed, reason }: Ends): string {
  if (saved + open === 0) return reason;
  if (open + failed === 0) return done;
  const parts = [
    `已自动保存 ${saved} 张`,
    open > 0 && `${open} 张处理中，结果会自动更新`,
    failed > 0 && `失败 ${failed} 张：${reason}`,
  ];
  return parts.filter(Boolean).join('，');
}
