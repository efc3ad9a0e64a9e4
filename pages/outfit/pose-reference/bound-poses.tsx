/*
 * Shows which poses are bound and opens the dialog that binds others. The pool itself belongs to
 * the form behind `work`; the state here holds whether the dialog is open and what was picked in
 * it, with previews and family. A choice passes from the dialog through `bind` to the form first,
 * and into that state only once the form has taken it.
 */
import { useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { isDrawableAddress } from '../../core/base/drawable-address.ts';
import { Button, LinkButton, Picture, SectionHead } from '../../ui/index.ts';
import s from './pose-fields.module.css';
import type { PoseForm } from './pose-form.ts';
import { PoseLibraryBindDialog } from './pose-library-dialog.tsx';
import { allFamilies, type PoseLibraryItem, poseFamilyLabel } from './pose-library-items.ts';
import type { PoseWorkspace } from './pose-workspace.ts';

type BoundPosesProps = Pick<PoseForm, 'pool'> & { work: PoseWorkspace; apiClient: ApiClient; disabled: boolean };

/** The poses out of which each picture takes one. Their pictures are known only since they were bound. */
export function BoundPoses({ work, apiClient, pool, disabled }: BoundPosesProps) {
  const [isOpen, setOpen] = useState(false);
  // Undefined after each mount, even with a full pool: then no previews are shown.
  const [bound, setBound] = useState<{ items: readonly PoseLibraryItem[]; family: string }>();
  // The first pose speaks for the whole pool. An empty one starts the dialog at `system`.
  const isOwn = pool[0]?.source === 'custom';
  const family = bound ? poseFamilyLabel(bound.family) : '已绑定姿势集合';
  // Filtered before it is cut: of six items whose first can't be drawn, the second to fifth are
  // shown.
  const previews = bound?.items.filter(({ previewUrl }) => isDrawableAddress(previewUrl)).slice(0, 4) ?? [];

  function bind(items: readonly PoseLibraryItem[], chosen: string) {
    // `pool` stays that of this render, so the form is asked again afterwards whether it has
    // changed.
    work.setPosePool(items.map(({ pose }) => pose));
    // Where they are refused, or find no place, the old ones stay.
    if (work.form().pool !== pool) setBound({ items, family: chosen });
  }

  return (
    <>
      <SectionHead
        title="姿势参考"
        note={pool.length > 0 && (isOwn ? '自定义姿势库' : `自带姿势库 · ${family}`)}
        end={
          pool.length > 0 && (
            <LinkButton disabled={disabled} onClick={() => setOpen(true)}>
              更换
            </LinkButton>
          )
        }
      />
      {pool.length > 0 ? (
        <div className={s.poses}>
          {previews.map(({ key, pose, previewUrl }, place) => (
            <Picture key={key} className={s.pose} src={previewUrl} alt={pose.name || `参考姿势 ${place + 1}`} />
          ))}
          <p className="hint">{`${pool.length} 个，每张结果自动参考一个姿势`}</p>
        </div>
      ) : (
        <div className={s.poses}>
          <Button size="s" disabled={disabled} onClick={() => setOpen(true)}>
            绑定姿势库
          </Button>
          <p className="hint">选择已有姿势分类</p>
        </div>
      )}
      {isOpen && !disabled && (
        <PoseLibraryBindDialog
          apiClient={apiClient}
          currentFamily={bound?.family ?? allFamilies}
          currentSource={isOwn ? 'custom' : 'system'}
          onBind={bind}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
