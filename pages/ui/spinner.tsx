import s from './spinner.module.css';

/** The turning ring of work under way. It takes the colour of the text. */
export function Spinner({ size = 14 }: { size?: 10 | 14 | 20 }) {
  return <i className={s.spinner} style={{ width: size, height: size }} data-small={size === 10 || undefined} />;
}
