/*
 * Shows a text as a small tag, gold unless told otherwise.
 */
import s from './recharge.module.css';

export function PackageTag({ tone = 'gold', children }: { tone?: 'gold' | 'blue' | 'gray'; children: string }) {
  return (
    <span className={s.tag} data-tone={tone}>
      {children}
    </span>
  );
}
