/*
 * Shows the pose library as a dialog with two tabs and the chosen poses beside them. Presses on
 * poses in either tab go through toggle, which checks the limit before work changes the draft
 * selection. Only 确认选择 closes with true; cancelling, finishing and closing pass false. Own entries
 * and local uploads are computed here because the tab label and ChosenKeys need them as well as
 * the tab itself. In the smart mode there is neither a list of chosen keys nor a button to
 * confirm.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { Button, Dialog, Icon, Message, Tabs } from '../../ui/index.ts';
import { poseTemplateDisplayName } from '../assets/pose-names.ts';
import { mostPoses } from '../folder/folder-batch.ts';
import { receiptKey, templateKey } from '../requests/pose-sources.ts';
import { cloudReferenceEntries, type OwnPoseEntry, unlistedUploads } from '../workspace/library-entries.ts';
import type { PoseView } from '../workspace/pose-view.ts';
import { FeaturedPoses } from './featured-poses.tsx';
import s from './library.module.css';
import { OwnPoses } from './own-poses.tsx';
import type { PoseParts } from './task-cards.tsx';
import { confirmBlocker } from './template-filters.ts';

const backWhileBusy = '返回（上传继续）';

/** The poses of the service and the seller's own. In 智能换姿 they are only looked at. */
export function PoseLibraryDialog({ work, view }: PoseParts) {
  const { mode, smartSource, busy, draftSelection: keys, confirmedSelection, notice, templates } = view;
  const browseOnly = mode === 'smart';
  // Only additions count as unsaved. If 3 poses are confirmed and the draft holds 2 of them and 1
  // new one, the length is 1; if poses were only taken away it is 0, and unsaved is false.
  const added = keys.filter((key) => !confirmedSelection.includes(key));
  // The starting value is read once, when the dialog mounts; a later change of smartSource does
  // not move the tab.
  const [tab, setTab] = useState<'featured' | 'mine'>(browseOnly && smartSource === 'mine' ? 'mine' : 'featured');
  // Holds the message about a refused press or upload. Each later toggle or upload sets it anew,
  // so an accepted one clears it.
  const [limit, setLimit] = useState('');
  const entries = cloudReferenceEntries(view);
  // Needs the entries built just before, so these two lines must keep their order.
  const local = unlistedUploads(view, entries);
  const cancel = () => work.closePoseLibrary(false);
  // Any text returned here disables 确认选择, so the seller has to be able to read it: it is shown
  // below unless a limit message takes its place.
  const blocker = confirmBlocker(keys, templates, {
    isLoading: view.libraryLoading.templates,
    error: view.libraryErrors.templates,
  });

  function toggle(key: string) {
    // A key that is already chosen passes even at the full limit; otherwise nothing could be taken
    // away once mostPoses is reached. The buttons in ChosenKeys rely on this, as they remove
    // through the same function.
    const isTooMany = !keys.includes(key) && keys.length >= mostPoses;
    setLimit(isTooMany ? `一次最多选择 ${mostPoses} 张姿势图` : '');
    if (!isTooMany) work.togglePoseSelection(key);
  }
  function upload(files: File[]) {
    // Measures this pick alone, without earlier uploads. A pick that is too large is refused
    // whole, not cut down to the limit.
    const isTooMany = files.length > mostPoses;
    setLimit(isTooMany ? `一次最多上传 ${mostPoses} 张姿势图` : '');
    if (!isTooMany) void work.uploadPoseReferences(files);
  }

  const tabProps = { work, view, browseOnly, onToggle: toggle };
  // The limit message goes first because it answers the latest action. Browsing hides the blocker,
  // as nothing is confirmed there, but an upload can still run into its limit.
  const problem = limit || (browseOnly ? '' : blocker);
  return (
    <Dialog
      title="姿势库"
      unsaved={
        added.length > 0 && {
          title: `勾选的 ${added.length} 个姿势还没有确认`,
          body: '现在关闭，需要重新勾选。',
          stay: '继续选择',
        }
      }
      size="full"
      closeLabel={busy ? backWhileBusy : '关闭姿势库'}
      onClose={cancel}
      aside={
        <div className={s.chosen}>
          <Message tone="danger" bare>
            {problem}
          </Message>
          {browseOnly ? (
            <p className="hint">生成前会检查全部姿势，再随机抽取不同素材。</p>
          ) : (
            <ChosenKeys view={view} entries={entries} onRemove={toggle} />
          )}
        </div>
      }
      actions={
        browseOnly ? (
          <Button kind="primary" onClick={cancel}>
            完成
          </Button>
        ) : (
          <>
            {/* How he goes back to the poses that he had: nothing is asked. */}
            <Button onClick={cancel}>{busy ? backWhileBusy : '取消'}</Button>
            <Button kind="primary" disabled={busy || blocker !== ''} onClick={() => work.closePoseLibrary(true)}>
              确认选择
            </Button>
          </>
        )
      }
    >
      <Tabs
        aria-label="姿势库分类"
        value={tab}
        onChange={setTab}
        options={[
          { value: 'featured', label: `精选姿势 ${templates.length}` },
          { value: 'mine', label: `我的上传 ${entries.length + local.length}` },
        ]}
      />
      {notice && (
        <Message busy={notice.tone === 'busy'} tone={notice.tone === 'danger' ? 'danger' : 'info'}>
          {notice.text}
        </Message>
      )}
      {busy && <Message busy>姿势正在处理，完成后自动显示</Message>}
      {tab === 'featured' ? (
        <FeaturedPoses {...tabProps} />
      ) : (
        <OwnPoses {...tabProps} entries={entries} local={local} onUpload={upload} />
      )}
    </Dialog>
  );
}

type ChosenKeysProps = { view: PoseView; entries: readonly OwnPoseEntry[]; onRemove: (key: string) => void };

/** The poses in the order in which they will be made. */
function ChosenKeys({ view: { draftSelection, templates, busy }, entries, onRemove }: ChosenKeysProps) {
  // order counts from 1 and only serves the fallback name. Entries and templates arrive in pages,
  // so a chosen key may have no loaded match; as the second choice it is then called 我的姿势 2 or 姿势
  // 2.
  const nameOf = (key: string, order: number): string => {
    if (!key.startsWith('template:')) {
      // The key of each entry is built again and compared whole, so the chosen key need not be
      // taken apart.
      return entries.find(({ receiptId = '' }) => receiptKey(receiptId) === key)?.name ?? `我的姿势 ${order}`;
    }
    const place = templates.findIndex(({ templateId }) => templateKey(templateId) === key);
    // findIndex gives -1 for a template that is not loaded, and reading that index yields
    // undefined, which leads to the fallback name.
    const template = templates[place];
    return template ? poseTemplateDisplayName(template, place) : `姿势 ${order}`;
  };
  return (
    <>
      <p>
        {`已选 ${draftSelection.length}/${mostPoses} `}
        <span className="hint">按选择顺序分别生成</span>
      </p>
      {draftSelection.length > 0 && (
        <section aria-label="已选姿势" className={s.keys}>
          {draftSelection.map((key, index) => {
            const name = nameOf(key, index + 1);
            return (
              <Button
                key={key}
                size="xs"
                disabled={busy}
                aria-label={`移除已选姿势 ${name}`}
                onClick={() => onRemove(key)}
              >
                <span className="num muted">{index + 1}</span>
                {name}
                <Icon of={X} size={12} />
              </Button>
            );
          })}
        </section>
      )}
    </>
  );
}
