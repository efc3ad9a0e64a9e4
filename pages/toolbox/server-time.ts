/** Milliseconds; 0 for a text that is no time. The service's own times carry no zone and are those of China. */
export function serverTimeMs(time: string): number {
  const text = time.trim();
  return Date.parse(/(?:z|[+-]\d{2}:\d{2})$/i.test(text) ? text : `${text}+08:00`) || 0;
}
