import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, type ButtonProps, IconButton } from './button.tsx';
import s from './table.module.css';

type PagerProps = {
  page: number;
  pageCount: number;
  onChange: (page: number) => void;
  disabled?: boolean;
  /** How much there is: "共 128 条". */
  children?: ReactNode;
};

export function Pager({ page, pageCount, onChange, disabled, children }: PagerProps) {
  return (
    <nav className={s.pager} aria-label="分页">
      <p>{children}</p>
      <IconButton
        icon={ChevronLeft}
        label="上一页"
        size="s"
        disabled={disabled || page <= 1}
        onClick={() => onChange(page - 1)}
      />
      {paginationItems(page, pageCount).map((item, index) =>
        item === '...' ? (
          <span key={index < 2 ? 'before' : 'after'}>...</span>
        ) : (
          <Button
            key={item}
            kind="quiet"
            size="s"
            disabled={disabled}
            aria-current={item === page ? 'page' : undefined}
            onClick={() => onChange(item)}
          >
            {item}
          </Button>
        ),
      )}
      <IconButton
        icon={ChevronRight}
        label="下一页"
        size="s"
        disabled={disabled || page >= pageCount}
        onClick={() => onChange(page + 1)}
      />
    </nav>
  );
}

type OlderButtonProps = Omit<ButtonProps, 'busy' | 'children'> & {
  /** What the list is of: "画布". */
  of: string;
  loading: boolean;
  hasFailed?: boolean;
};

/** Ends a list of which only the newest have been read. */
export function OlderButton({ of, loading, hasFailed, ...rest }: OlderButtonProps) {
  return (
    <Button {...rest} busy={loading && '加载中'}>
      {hasFailed ? '加载失败，重试' : `加载更早的${of}`}
    </Button>
  );
}

/** The first page, the last and those up to two away from the current one, with a gap mark where some are left out. */
export function paginationItems(page: number, pageCount: number): (number | '...')[] {
  const shown = Array.from({ length: pageCount }, (_, index) => index + 1).filter(
    (item) => item === 1 || item === pageCount || Math.abs(item - page) <= 2,
  );
  return shown.flatMap((item, index) =>
    index > 0 && item - (shown[index - 1] ?? 0) > 1 ? ['...' as const, item] : [item],
  );
}
