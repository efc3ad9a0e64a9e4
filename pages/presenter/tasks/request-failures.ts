/**
 * Sorts failures by their wording, so an error and the text of a notice can both be judged;
 * timeouts count as transient.
 */
const messageOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure ?? ''));

export const isTimeoutFailure = (failure: unknown): boolean =>
  /响应超时|request-timeout|timeout|time-out|timed out|HTTP (?:408|502|504)|超时/i.test(messageOf(failure));

export const isTransientFailure = (failure: unknown): boolean =>
  isTimeoutFailure(failure) ||
  /操作失败|服务器连接失败|fetch failed|network|暂时不可用|稍后重试/i.test(messageOf(failure));
