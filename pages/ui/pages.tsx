import type { ComponentProps, ReactNode } from 'react';
import { ButtonRow } from './button.tsx';
import { classes } from './classes.ts';
import s from './pages.module.css';

export type PageHeadProps = {
  title: string;
  /** One line that says what the page is for. */
  note?: string | undefined;
  /** A badge or tag beside the title. */
  status?: ReactNode;
  /** Buttons at the right end, the main one last. */
  actions?: ReactNode;
};

export function PageHead({ title, note, status, actions }: PageHeadProps) {
  return (
    <header className={s.head}>
      <h1>{title}</h1>
      {note && (
        <p className="cut" title={note}>
          {note}
        </p>
      )}
      {status}
      {actions && <ButtonRow>{actions}</ButtonRow>}
    </header>
  );
}

type Settings = {
  fields: ReactNode;
  dock?: ReactNode;
  /** Nothing can be changed while it is on its way. */
  locked?: boolean;
};

/**
 * Results on the left; settings on the right over the full height. A form that brings fields and dock itself is given as
 * `settings`, with a `WorkSettings` inside it.
 */
export function WorkPage({
  children,
  ...props
}: PageHeadProps & (Settings | { settings: ReactNode }) & { children: ReactNode }) {
  return (
    <div className={s.work}>
      <PageHead {...props} />
      {/* First in the order of the keyboard: there may be hundreds of results. */}
      {'settings' in props ? (
        props.settings
      ) : (
        <WorkSettings fields={props.fields} dock={props.dock} locked={props.locked ?? false} />
      )}
      <div className={s.results}>{children}</div>
    </div>
  );
}

/**
 * Materials on the left, and what is planned from them row by row; settings on the right over the full height. In a narrow
 * window the materials lie above the rows and scroll away with them.
 */
export function PlanPage({
  materials,
  children,
  fields,
  dock,
  ...head
}: PageHeadProps & Settings & { materials: ReactNode; children: ReactNode }) {
  return (
    <div className={s.plan}>
      <PageHead {...head} />
      <div className={s.planned}>
        <div className={s.materials}>{materials}</div>
        <div className={s.rows}>{children}</div>
      </div>
      <WorkSettings fields={fields} dock={dock} />
    </div>
  );
}

/** Fields that scroll, above a dock for the main button that never does. */
export function WorkSettings({
  fields,
  dock,
  locked = false,
  ...rest
}: Settings & Omit<ComponentProps<'aside'>, 'children'>) {
  return (
    <aside {...rest} className={s.settings}>
      <fieldset className={s.fields} disabled={locked}>
        {fields}
      </fieldset>
      {dock && <div className={s.dock}>{dock}</div>}
    </aside>
  );
}

type PageProps = PageHeadProps & {
  /** One row of filters. A text or message at its end stands at the right. */
  tools?: ReactNode;
  children: ReactNode;
};

/** One table that reaches to the bottom and scrolls by itself. */
export function ListPage(props: PageProps) {
  return <Page {...props} className={s.list} />;
}

/** A wall of pictures under its filters. */
export function GalleryPage(props: PageProps) {
  return <Page {...props} className={s.body} />;
}

/** Sections one below the other; the whole page scrolls. */
export function OverviewPage(props: Omit<PageProps, 'tools'>) {
  return <Page {...props} className={classes(s.body, s.sections)} />;
}

function Page({ tools, children, className, ...head }: PageProps & { className: string | undefined }) {
  return (
    <div className={s.page}>
      <PageHead {...head} />
      {tools && <div className={s.tools}>{tools}</div>}
      <div className={className}>{children}</div>
    </div>
  );
}

/** Many products at once: their list on the left; steps, run bar, progress and log on the right. */
export function BatchPage({
  bar,
  products,
  children,
  ...head
}: PageHeadProps & { bar?: ReactNode; products: ReactNode; children: ReactNode }) {
  return (
    <div className={s.page}>
      <PageHead {...head} />
      {bar && <div className={s.bar}>{bar}</div>}
      <div className={s.batch}>
        <div className={s.products}>{products}</div>
        <div className={s.steps}>{children}</div>
      </div>
    </div>
  );
}

/** A heading inside a page: a note follows it, a count or small button stands at the right end. */
export function SectionHead({ title, note, end }: { title: string; note?: ReactNode; end?: ReactNode }) {
  return (
    <div className={s.section}>
      <h2>{title}</h2>
      {note && <p className="cut">{note}</p>}
      {end && <span className={s.end}>{end}</span>}
    </div>
  );
}
