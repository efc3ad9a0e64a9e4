/** The program's sign. Its ground follows the scheme; its letter and coin never change. */
export function BrandMark({ size }: { size: number }) {
  return (
    <svg viewBox="0 0 32 32" width={size} height={size} aria-hidden="true">
      <rect width="32" height="32" rx="7" fill="var(--brand-ground)" />
      <path d="M10 7v18" stroke="#fff" strokeWidth="2.6" strokeLinecap="round" />
      <circle cx="17" cy="13.5" r="6.7" fill="none" stroke="#fff" strokeWidth="2.6" />
      <circle cx="17" cy="13.5" r="2.5" fill="#ffc42e" />
    </svg>
  );
}
