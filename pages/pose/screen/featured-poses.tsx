/*
 * Draws the library tab with the poses of the service: four filters, a heading that counts the
 * visible poses, and a wall of cards. The filters are state of the component and last only while
 * the tab is mounted, whereas the chosen keys live in the view and are changed here only through
 * onToggle. Templates from the view go through visibleTemplates, and each result becomes a
 * PoseCard under the key that templateKey makes. choicesOf and Filter turn a table of labels into
 * a segmented control, so the four filters share one path.
 */
import { useState } from 'react';
import { Button, Message, SectionHead, Segmented, Skeleton, Wall } from '../../ui/index.ts';
import { poseFamilyLabels, poseTemplateDisplayName, poseViewFilters } from '../assets/pose-names.ts';
import { mostPoses } from '../folder/folder-batch.ts';
import { templateKey } from '../requests/pose-sources.ts';
import s from './library.module.css';
import { choiceLabel, PoseCard } from './pose-card.tsx';
import type { PoseParts } from './task-cards.tsx';
import { ageFilters, genderFilters, noFilters, type TemplateFilters, visibleTemplates } from './template-filters.ts';

/**
 * Both tabs of the library take these props, so the dialog can build one object and spread it into
 * either.
 */
export type LibraryTabProps = PoseParts & {
  /** Nothing can be chosen: the program draws the poses. */
  browseOnly: boolean;
  /**
   * Takes the key made by templateKey or receiptKey, not a bare id, because draftSelection is
   * searched with the same keys.
   */
  onToggle: (key: string) => void;
};

/**
 * The order of the label table is the order on the screen. Object.entries types its keys as plain
 * strings, so the cast is what lets onChange hand back a precise filter value.
 */
const choicesOf = <Value extends string>(labels: Record<Value, string>, isOff: (value: Value) => boolean) =>
  (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label, disabled: isOff(value) }));

/**
 * Serves as isOff for the filters whose options stay open whatever else is chosen.
 */
const open = () => false;

/** The poses of the service. */
export function FeaturedPoses({ work, view, browseOnly, onToggle }: LibraryTabProps) {
  const { templates, draftSelection, libraryLoading, libraryErrors, busy, templatesCursor } = view;
  const [filters, setFilters] = useState(noFilters);
  const visible = visibleTemplates(templates, filters);
  // Taken from the loaded templates, not from the visible ones, so another filter cannot disable a
  // family. A family without a loaded template stays disabled until a further page brings one.
  const families = new Set(templates.map(({ family }) => family));
  const isChild = filters.age === 'child';
  // Merges into the filters of this render. The age control therefore sends age and gender in one
  // call: of two calls in the same event, the second would start from the old object and drop the
  // first.
  const change = (changes: Partial<TemplateFilters>) => setFilters({ ...filters, ...changes });
  const chosen = browseOnly ? '' : ` · 已选 ${draftSelection.length}/${mostPoses}`;
  // Skeletons appear only while there is nothing to show. Reading a further page keeps the cards
  // in place and merely disables the button below them.
  const isFirstLoad = libraryLoading.templates && templates.length === 0;
  return (
    <>
      <div className={s.filters}>
        <Filter
          label="年龄"
          value={filters.age}
          options={choicesOf(ageFilters, open)}
          onChange={(age) => change({ age, ...(age === 'child' && { gender: 'all' }) })}
        />
        <Filter
          label="性别"
          value={filters.gender}
          options={choicesOf(genderFilters, () => isChild)}
          onChange={(gender) => change({ gender })}
        />
        <Filter
          label="角度"
          value={filters.view}
          options={choicesOf(poseViewFilters, open)}
          onChange={(shown) => change({ view: shown })}
        />
        <Filter
          label="姿势"
          value={filters.family}
          options={choicesOf(poseFamilyLabels, (family) => family !== 'all' && !families.has(family))}
          onChange={(family) => change({ family })}
        />
      </div>
      {isChild && <p className="hint">儿童姿势不区分男、女；性别筛选已暂时忽略。</p>}
      <SectionHead title="精选姿势" note={`${visible.length} 张可见${chosen}`} />
      {libraryErrors.templates && <Message tone="danger">{libraryErrors.templates}</Message>}
      {/* Begins at its top with every filter. */}
      <section key={JSON.stringify(filters)} aria-label="姿势模板库" className={s.wall}>
        {isFirstLoad && <span className="sr">正在加载姿势图库…</span>}
        <Wall min={112}>
          {isFirstLoad
            ? Array.from({ length: 16 }, (_, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
                <li key={place}>
                  <Skeleton className={s.skeleton} />
                </li>
              ))
            : visible.map(({ template, place }) => {
                // One key does three jobs: React's identity for the card, the lookup in
                // draftSelection, and the argument of onToggle.
                const key = templateKey(template.templateId);
                const name = poseTemplateDisplayName(template, place);
                return (
                  <PoseCard
                    key={key}
                    name={name}
                    place={place}
                    image={{ address: template.thumbUrl || template.effectPreviewUrl }}
                    selected={!browseOnly && draftSelection.includes(key)}
                    label={browseOnly ? name : choiceLabel(name, draftSelection, key)}
                    onPress={browseOnly || busy ? undefined : () => onToggle(key)}
                  />
                );
              })}
        </Wall>
        {visible.length === 0 && !libraryLoading.templates && (
          <p className="hint">没有符合当前筛选的姿势，试试放宽条件。</p>
        )}
        {templatesCursor && (
          <Button size="s" disabled={libraryLoading.templates} onClick={() => void work.loadMoreTemplates()}>
            加载更多姿势
          </Button>
        )}
      </section>
    </>
  );
}

type FilterProps<Value extends string> = {
  label: string;
  value: Value;
  options: { value: Value; label: string; disabled: boolean }[];
  onChange: (value: Value) => void;
};

function Filter<Value extends string>({ label, ...choice }: FilterProps<Value>) {
  return (
    <span>
      <span className="hint">{label}</span>
      <Segmented aria-label={label} size="s" {...choice} />
    </span>
  );
}
